import type {
  CloudNote,
  CloudNoteAttachment,
  CloudNotebook,
  CloudNotebookGroup,
  CloudNoteKnowledgeLink,
  CloudNoteLinks,
  CloudNoteListResponse,
  CloudNoteOption,
  CloudNoteRelations,
  CloudNoteTargetType,
  CloudNoteVersion,
} from "common/cloud-notes";
import { newId } from "common/new-id";
import { API_BASE } from "../../host";
import { expectOk, postForm } from "../files";
import { authorizedFetch, clearRequestCache } from "../request";
import {
  type Change,
  encodedQuery,
  evenFalse,
  FRESH,
  get,
  type Id,
  post,
  put,
  query,
  remove,
  underKey,
} from "./calls";

export interface CloudNoteFilter {
  search?: string;
  notebook?: string;
  tag?: string;
  marked?: boolean;
  trash?: boolean;
  summary?: boolean;
  sort?: string;
  /** Only the first notes; with 0 none, for the notebooks and tags alone. */
  limit?: number;
}

/** By their targets: the keys of linked notes that were asked for without an answer. */
const unanswered = new Map<string, string>();

const downloadPath = (attachmentId: Id) => `/cloud-notes/attachments/${attachmentId}/download`;

export const cloudNotes = {
  state: () => get<{ signature: string }>("/cloud-notes/state", FRESH),
  list: ({ search, notebook, tag, marked, trash, summary, sort, limit }: CloudNoteFilter = {}) =>
    get<CloudNoteListResponse>(
      `/cloud-notes${query({ search, notebook, tag, marked, trash, summary, sort, limit: evenFalse(limit) })}`,
      FRESH,
    ),
  get: (id: Id) => get<CloudNote>(`/cloud-notes/${id}`, FRESH),
  /** Under the same key the server makes one note, and answers with it as it is. */
  create: (note: Partial<CloudNote>, key?: string) => post<CloudNote>("/cloud-notes", note, underKey(key)),
  /** A new note together with the task or event it belongs to. Asked again after a lost answer, it is the same one. */
  async createLinked(note: Partial<CloudNote> & { type: CloudNoteTargetType; target_id: Id }) {
    const target = `${note.type}:${note.target_id}`;
    const key = unanswered.get(target) ?? newId();
    unanswered.set(target, key);
    const created = await post<CloudNote>("/cloud-notes/linked-notes", note, underKey(key));
    unanswered.delete(target);
    return created;
  },
  duplicate: (id: Id, title?: string) =>
    post<CloudNote>(`/cloud-notes/${id}/duplicate`, { title: title || undefined }),
  /** Opens the daily note, creating it when it is missing. */
  today: (date?: string) => post<CloudNote>("/cloud-notes/today", { date: date || undefined }),
  update: (id: Id, patch: Change<CloudNote>) => put<CloudNote>(`/cloud-notes/${id}`, patch),
  delete: (id: Id) => remove(`/cloud-notes/${id}`),
  mark: (id: Id) => post<CloudNote>(`/cloud-notes/${id}/mark`),
  restore: (id: Id) => post(`/cloud-notes/${id}/restore`),
  permanentDelete: (id: Id) => remove(`/cloud-notes/${id}/permanent`),
  history: (id: Id) => get<CloudNoteVersion[]>(`/cloud-notes/${id}/history`),
  restoreVersion: (id: Id, versionId: Id) =>
    post<CloudNote>(`/cloud-notes/${id}/history/${versionId}/restore`),

  createNotebook: (name: string, groupId?: Id, key?: string) =>
    post<CloudNotebook>("/cloud-notes/notebooks", { name, group_id: groupId }, underKey(key)),
  renameNotebook: (id: Id, name: string) => put<CloudNotebook>(`/cloud-notes/notebooks/${id}`, { name }),
  deleteNotebook: (id: Id) => remove(`/cloud-notes/notebooks/${id}`),
  downloadNotebook: (notebook: string) =>
    get<{ content: string; count: number }>(
      `/cloud-notes/export?notebook=${encodeURIComponent(notebook)}`,
      FRESH,
    ),
  createNotebookGroup: (name: string, key?: string) =>
    post<CloudNotebookGroup>("/cloud-notes/notebook-groups", { name }, underKey(key)),
  renameNotebookGroup: (id: Id, name: string) =>
    put<CloudNotebookGroup>(`/cloud-notes/notebook-groups/${id}`, { name }),
  deleteNotebookGroup: (id: Id) => remove(`/cloud-notes/notebook-groups/${id}`),
  reorderNotebooks: (notebooks: { id: Id; group_id: Id | null }[], groups: { id: Id }[]) =>
    post<{ notebooks: CloudNotebook[]; notebook_groups: CloudNotebookGroup[] }>(
      "/cloud-notes/notebooks/reorder",
      { notebooks, groups },
    ),

  knowledgeStatus: (id: Id) => get<CloudNoteKnowledgeLink | null>(`/cloud-notes/${id}/knowledge`),
  collectKnowledge: (id: Id) => post<CloudNoteKnowledgeLink>(`/cloud-notes/${id}/knowledge`, {}),

  links: (id: Id) => get<CloudNoteLinks>(`/cloud-notes/${id}/links`),
  linkOptions: (search = "") =>
    get<CloudNoteLinks>(`/cloud-notes/link-options${encodedQuery("search", search)}`),
  addLink: (id: Id, type: CloudNoteTargetType, targetId: Id) =>
    post<CloudNoteLinks>(`/cloud-notes/${id}/links`, { type, target_id: targetId }),
  removeLink: (id: Id, type: CloudNoteTargetType, targetId: Id) =>
    remove<CloudNoteLinks>(`/cloud-notes/${id}/links/${type}/${targetId}`),
  linkedNotes: (type: CloudNoteTargetType, targetId: Id) =>
    get<CloudNote[]>(`/cloud-notes/linked-notes?type=${type}&target_id=${targetId}`),
  noteOptions: (search = "") =>
    get<CloudNoteOption[]>(`/cloud-notes/note-options${encodedQuery("search", search)}`),
  backlinks: (id: Id) => get<CloudNote[]>(`/cloud-notes/${id}/backlinks`),
  relations: (id: Id) => get<CloudNoteRelations>(`/cloud-notes/${id}/relations`),

  attachments: (id: Id) => get<CloudNoteAttachment[]>(`/cloud-notes/${id}/attachments`),
  async uploadAttachment(id: Id, file: File): Promise<CloudNoteAttachment> {
    const response = await postForm(`/cloud-notes/${id}/attachments`, { file });
    await expectOk(response, "上传附件失败");
    clearRequestCache();
    return response.json();
  },
  deleteAttachment: (attachmentId: Id) => remove(`/cloud-notes/attachments/${attachmentId}`),
  attachmentDownloadUrl: (attachmentId: Id) => API_BASE + downloadPath(attachmentId),
  async downloadAttachment(attachmentId: Id) {
    const response = await authorizedFetch(downloadPath(attachmentId));
    return (await expectOk(response, "下载附件失败")).blob();
  },
};
