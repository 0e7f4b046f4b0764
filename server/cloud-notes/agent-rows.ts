import { z } from "zod";
import { AGENT_RESOURCES, fieldsOf, matching, type Resource, toolRow } from "../agent-tools";
import type { Backend } from "../core/backend";
import { createCloudNotes, DEFAULT_NOTEBOOK, type StoredCloudNote, type StoredNotebook } from "./notes";

const titleOf = ({ title }: StoredCloudNote) => title || "无标题";

const noteResource = (note: StoredCloudNote): Resource => ({
  id: note.id,
  label: titleOf(note),
  url: `/cloud-notes?note=${note.id}`,
  text: () => note.content,
});

const notebookResource = (backend: Backend, user: number, { id, name }: StoredNotebook): Resource => ({
  id,
  label: name,
  url: "/cloud-notes",
  text: () =>
    createCloudNotes(backend)
      .list(user)
      .filter(({ notebook }) => notebook === name)
      .map((note) => `- #${note.id} ${titleOf(note)}`)
      .join("\n"),
});

export const CLOUD_NOTE_AGENT_ROWS = [
  AGENT_RESOURCES.row({
    type: "cloud_note",
    kind: "云笔记",
    search: (backend, user, query) =>
      matching(createCloudNotes(backend).list(user), query, ({ title, content }) => [title, content]).map(
        noteResource,
      ),
    find(backend, user, id) {
      const note = createCloudNotes(backend).notes.get(user, id);
      return note && !note.deleted_at ? noteResource(note) : undefined;
    },
  }),
  AGENT_RESOURCES.row({
    type: "cloud_notebook",
    kind: "云笔记本",
    search: (backend, user, query) =>
      matching(createCloudNotes(backend).notebooks.list(user), query, ({ name }) => [name]).map((notebook) =>
        notebookResource(backend, user, notebook),
      ),
    find(backend, user, id) {
      const notebook = createCloudNotes(backend).notebooks.get(user, id);
      return notebook && notebookResource(backend, user, notebook);
    },
  }),
  toolRow({
    name: "create_cloud_note",
    label: "新建云笔记",
    description: "新建一篇云笔记（有标题的长文），正文是 Markdown。笔记本不存在时会自动创建。",
    input: z.object({
      title: z.string().regex(/\S/, "云笔记的标题不能为空").max(200),
      content: z.string(),
      notebook: z.string().trim().max(100).default(DEFAULT_NOTEBOOK),
    }),
    risk: "write",
    capability: "kelvadore.notes.write",
    prepare: ({ backend, user }, wanted) => ({
      target: wanted.title,
      fields: fieldsOf({ 标题: wanted.title, 笔记本: wanted.notebook, 正文: wanted.content }),
      run() {
        const { id, title } = createCloudNotes(backend).create(user, { ...wanted, content_html: "" });
        return { summary: `已新建云笔记「${title}」`, rows: [{ type: "cloud_note", id, title }] };
      },
    }),
  }),
];
