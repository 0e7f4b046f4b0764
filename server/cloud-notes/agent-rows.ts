/*
 * Gives the agent access to cloud notes and notebooks, and two tools that write notes. The
 * resource rows turn stored records into entries with a label, a link and a text that is produced
 * on demand. In each tool row, `prepare` gathers what the call is about to change, and the `run`
 * it returns does the write and reports the note concerned.
 */
import { z } from "zod";
import { AGENT_RESOURCES, fieldsOf, matching, type Resource, toolRow } from "../agent-tools";
import type { Backend } from "../core/backend";
import { createListing } from "./listing";
import { createNotebooks, DEFAULT_NOTEBOOK, type StoredNotebook } from "./notebooks";
import { createCloudNotes } from "./notes";
import { type StoredCloudNote, titleOf } from "./records";

const noteResource = (note: StoredCloudNote): Resource => ({
  id: note.id,
  label: titleOf(note),
  url: `/cloud-notes?note=${note.id}`,
  text: () => note.content,
});

const notebookResource = (backend: Backend, user: number, { id, name }: StoredNotebook): Resource => ({
  id,
  label: name,
  url: `/cloud-notes?notebook=${encodeURIComponent(name)}`,
  // The listing runs when the text is asked for, not for each notebook that a search turns up.
  // Notes are matched by the notebook's name, which the link carries too, and not by its id.
  text: () =>
    createListing(backend)
      .matching(user, { notebook: name })
      .map((note) => `- #${note.id} ${titleOf(note)}`)
      .join("\n"),
});

export const CLOUD_NOTE_AGENT_ROWS = [
  AGENT_RESOURCES.row({
    type: "cloud_note",
    kind: "云笔记",
    search: (backend, user, search) => createListing(backend).matching(user, { search }).map(noteResource),
    find(backend, user, id) {
      const note = createCloudNotes(backend).notes.get(user, id);
      // A deleted note can still have its record, marked by `deleted_at`, so finding a record is
      // not enough.
      return note && !note.deleted_at ? noteResource(note) : undefined;
    },
  }),
  AGENT_RESOURCES.row({
    type: "cloud_notebook",
    kind: "云笔记本",
    search: (backend, user, query) =>
      matching(createNotebooks(backend).list(user), query, ({ name }) => [name]).map((notebook) =>
        notebookResource(backend, user, notebook),
      ),
    find(backend, user, id) {
      // Goes through the same list as the search above, so an id outside the user's notebooks
      // gives undefined.
      const notebook = createNotebooks(backend)
        .list(user)
        .find((each) => each.id === id);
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
    // Stores nothing yet: the note comes into being in `run`, from the same `wanted` that the
    // fields show.
    prepare: ({ backend, user }, wanted) => ({
      target: wanted.title,
      fields: fieldsOf({ 标题: wanted.title, 笔记本: wanted.notebook, 正文: wanted.content }),
      run() {
        // The report uses the id and title of the stored note, not the title that was asked for.
        const { id, title } = createCloudNotes(backend).create(user, wanted);
        return { summary: `已新建云笔记「${title}」`, rows: [{ type: "cloud_note", id, title }] };
      },
    }),
  }),
  toolRow({
    name: "append_to_cloud_note",
    label: "补充云笔记",
    description: "在一篇云笔记的末尾追加 Markdown 内容。",
    input: z.object({
      id: z.int().describe("云笔记的 id"),
      content: z.string().regex(/\S/, "追加的内容不能为空"),
    }),
    risk: "write",
    capability: "kelvadore.notes.write",
    // The note is looked up here, so an unknown id fails before there is anything to run. `run`
    // appends to the text as read at this point, and `revision` tells which state that was.
    prepare({ backend, user }, input) {
      const { find, change } = createCloudNotes(backend);
      const note = find(user, input.id);
      const title = titleOf(note);
      return {
        target: title,
        fields: fieldsOf({ 追加内容: input.content }),
        revision: note.revision,
        run() {
          // Trailing blanks go, so that one empty line parts old from new: "a\n" and "b" give
          // "a\n\nb". An empty note drops out in the filter, and the addition then starts the text
          // without blank lines before it.
          const content = [note.content.trimEnd(), input.content].filter(Boolean).join("\n\n");
          change(user, note, { content });
          return { summary: `已补充云笔记「${title}」`, rows: [{ type: "cloud_note", id: note.id, title }] };
        },
      };
    },
  }),
];
