import type { QuickNote } from "common/notes";
import { z } from "zod";
import {
  AGENT_RESOURCES,
  type Caller,
  fieldsOf,
  firstLine,
  type Resource,
  type Row,
  toolRow,
} from "../agent-tools";
import { notFound } from "../core/http";
import { createQuickNotes } from "./notes";

const capability = "kelvadore.notes.write";

const id = z.int().describe("随手记的 id");
const content = z.string().regex(/\S/, "随手记的内容不能为空");

const labelOf = (note: QuickNote) => firstLine(note.content) || "随手记";

const resourceOf = (note: QuickNote): Resource => ({
  id: note.id,
  // Worked out only when asked, since a search makes a resource of every match.
  get label() {
    return labelOf(note);
  },
  url: `/notes?note=${note.id}`,
  text: () => note.content,
});

const rowOf = (note: QuickNote): Row => ({ type: "note", id: note.id, title: labelOf(note) });

function findPresent({ backend, user }: Caller, noteId: number) {
  const note = createQuickNotes(backend).find(user, noteId);
  if (note.deleted_at) throw notFound("随手记不存在或已被删除");
  return note;
}

export const NOTE_AGENT_ROWS = [
  AGENT_RESOURCES.row({
    type: "note",
    kind: "随手记",
    search: (backend, user, search) => createQuickNotes(backend).list(user, { search }).map(resourceOf),
    find(backend, user, noteId) {
      const note = createQuickNotes(backend).notes.get(user, noteId);
      return note && !note.deleted_at ? resourceOf(note) : undefined;
    },
  }),
  toolRow({
    name: "create_note",
    label: "记录随手记",
    description: "新建一条随手记。内容是 Markdown，其中的 #标签 会成为它的标签。",
    input: z.object({ content }),
    risk: "write",
    capability,
    prepare: ({ backend, user }, wanted) => ({
      target: firstLine(wanted.content),
      fields: fieldsOf({ 内容: wanted.content }),
      run() {
        const note = createQuickNotes(backend).create(user, wanted);
        return { summary: `已记下随手记「${labelOf(note)}」`, rows: [rowOf(note)] };
      },
    }),
  }),
  toolRow({
    name: "append_to_note",
    label: "补充随手记",
    description: "在一条随手记的末尾追加内容。",
    input: z.object({ id, content }),
    risk: "write",
    capability,
    prepare(caller, input) {
      const note = findPresent(caller, input.id);
      return {
        target: labelOf(note),
        fields: fieldsOf({ 追加内容: input.content }),
        revision: note.revision,
        run() {
          const longer = `${note.content.trimEnd()}\n\n${input.content}`;
          const changed = createQuickNotes(caller.backend).change(caller.user, note, { content: longer });
          return { summary: `已补充随手记「${labelOf(changed)}」`, rows: [rowOf(changed)] };
        },
      };
    },
  }),
  toolRow({
    name: "trash_note",
    label: "删除随手记",
    description: "把一条随手记移入回收站。",
    input: z.object({ id }),
    risk: "destructive",
    capability,
    prepare(caller, input) {
      const note = findPresent(caller, input.id);
      return {
        target: labelOf(note),
        fields: fieldsOf({ 随手记: labelOf(note), 操作: "移入回收站，之后可以恢复" }),
        revision: note.revision,
        run() {
          createQuickNotes(caller.backend).throwAway(caller.user, note);
          return { summary: `已把随手记「${labelOf(note)}」移入回收站` };
        },
      };
    },
  }),
];
