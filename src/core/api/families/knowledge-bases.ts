import type { SourceSnapshot } from "common/knowledge";
import type {
  KnowledgeArticle,
  KnowledgeArticleVersion,
  KnowledgeBase,
  KnowledgeBaseDetail,
  KnowledgeBaseSource,
  KnowledgeDirectory,
  SourceScope,
} from "common/knowledge-bases";
import { expectOk, postForm } from "../files";
import { authorizedFetch, clearRequestCache } from "../request";
import { get, type Id, post, put, query, remove, underKey } from "./calls";

const BASE = "/knowledge-bases";
const sourcePath = (id: Id) => `${BASE}/sources/${id}`;
const pagePath = (id: Id) => `${BASE}/pages/${id}`;
const jobPath = (id: Id) => `${BASE}/jobs/${id}`;
const operationPath = (jobId: Id, operationId: Id) => `${jobPath(jobId)}/operations/${operationId}`;

async function knowledgeFileRequest(path: string, file?: File): Promise<Response> {
  const limit = { signal: AbortSignal.timeout(90_000) };
  const response = await (file ? postForm(path, { file }, limit) : authorizedFetch(path, limit));
  await expectOk(response, "文件操作失败，请重试");
  if (file) clearRequestCache();
  return response;
}

const bases = {
  list: () => get<KnowledgeBase[]>(BASE),
  get: (id: Id) => get<KnowledgeBaseDetail>(`${BASE}/${id}`),
  create: (base: object, key?: string) => post<KnowledgeBase>(BASE, base, underKey(key)),
  update: (id: Id, patch: object) => put<KnowledgeBaseDetail>(`${BASE}/${id}`, patch),
  remove: (id: Id) => remove(`${BASE}/${id}`),
  createDirectory: (id: Id, path: string, chapterZero = false) =>
    post<KnowledgeDirectory>(`${BASE}/${id}/directories`, { path, chapter_zero: chapterZero }),
  reorderDirectories: (id: Id, parent: string, orderedIds: Id[]) =>
    put(`${BASE}/${id}/directories/order`, { parent, ordered_ids: orderedIds }),
  setChapterStart: (id: Id, start: number) => put(`${BASE}/${id}/chapter-start`, { start }),
  /** The whole base as a backup file. */
  export: async (id: Id) => (await knowledgeFileRequest(`${BASE}/${id}/export`)).blob(),
};

const sources = {
  source: (sourceId: Id, revision?: number) =>
    get<SourceSnapshot>(sourcePath(sourceId) + query({ revision })),
  sourceVersions: (sourceId: Id) => get<SourceSnapshot[]>(`${sourcePath(sourceId)}/versions`),
  createSource: (id: Id, source: object) => post<KnowledgeBaseSource>(`${BASE}/${id}/sources`, source),
  upload: async (id: Id, file: File): Promise<KnowledgeBaseSource> =>
    (await knowledgeFileRequest(`${BASE}/${id}/upload`, file)).json(),
  file: async (sourceId: Id) => (await knowledgeFileRequest(`${sourcePath(sourceId)}/download`)).blob(),
  parse: (sourceId: Id) =>
    post<KnowledgeBaseSource>(`${sourcePath(sourceId)}/parse`, undefined, { timeoutMs: 45_000 }),
  correct: (sourceId: Id, content: string, expectedRevision: number) =>
    put<KnowledgeBaseSource>(sourcePath(sourceId), { content, expected_revision: expectedRevision }),
  trashSource: (sourceId: Id, restore = false) => post(`${sourcePath(sourceId)}/trash`, { restore }),
  collect: (id: Id, itemId: Id, organize: boolean, useDraft = false) =>
    post(`${BASE}/${id}/collect`, { item_id: itemId, organize, use_draft: useDraft }),
};

const pages = {
  page: (pageId: Id) => get<KnowledgeArticle>(pagePath(pageId)),
  createPage: (id: Id, page: object, key?: string) =>
    post<KnowledgeArticle>(`${BASE}/${id}/pages`, page, underKey(key)),
  updatePage: (pageId: Id, patch: object) => put<KnowledgeArticle>(pagePath(pageId), patch),
  star: (pageId: Id, starred: boolean) => post<KnowledgeArticle>(`${pagePath(pageId)}/star`, { starred }),
  trashPage: (pageId: Id, restore = false) => post(`${pagePath(pageId)}/trash`, { restore }),
  versions: (pageId: Id) => get<KnowledgeArticleVersion[]>(`${pagePath(pageId)}/versions`),
  restore: (pageId: Id, version: number, expectedRevision: number) =>
    post<KnowledgeArticle>(`${pagePath(pageId)}/restore`, { version, expected_revision: expectedRevision }),
  verifyCitation: (
    pageId: Id,
    citationId: Id,
    expectedPageRevision: number,
    expectedSourceRevision: number,
    sourceScope: SourceScope,
  ) =>
    post(`${pagePath(pageId)}/citations/${citationId}/verify`, {
      expected_page_revision: expectedPageRevision,
      expected_source_revision: expectedSourceRevision,
      source_scope: sourceScope,
    }),
};

const jobs = {
  jobs: () => get(`${BASE}/jobs`),
  recommend: (request: object) => post(`${BASE}/recommend`, request),
  organize: (id: Id, sourceIds: Id[], useDraft = false, targetPageId?: Id) =>
    post(`${BASE}/${id}/jobs`, {
      source_ids: sourceIds,
      use_draft: useDraft,
      target_page_id: targetPageId,
    }),
  approve: (jobId: Id, expectedOperationVersion: number) =>
    post(`${jobPath(jobId)}/approve`, { expected_operation_version: expectedOperationVersion }),
  approveOperation: (jobId: Id, operationId: Id, targetBaseId: Id, expectedOperationVersion: number) =>
    post(`${operationPath(jobId, operationId)}/approve`, {
      target_base_id: targetBaseId,
      expected_operation_version: expectedOperationVersion,
    }),
  dismissOperation: (jobId: Id, operationId: Id) => post(`${operationPath(jobId, operationId)}/dismiss`),
  editOperation: (jobId: Id, operationId: Id, patch: object) => put(operationPath(jobId, operationId), patch),
  dismiss: (jobId: Id) => post(`${jobPath(jobId)}/dismiss`),
  regenerate: (jobId: Id) => post(`${jobPath(jobId)}/regenerate`),
};

export const knowledgeBasesApi = { ...bases, ...sources, ...pages, ...jobs };
