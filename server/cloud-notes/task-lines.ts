import { difference } from "common/difference";
import { groupBy } from "common/groupBy";
import { cutText } from "common/text";
import { plainText } from "common/typed-markup";
import type { Backend } from "../core/backend";
import { createChanges, createTodos, type TodoPatch } from "../tasks";
import { createNoteLinks } from "./links";
import type { KnownLine } from "./records";

type Line = Pick<KnownLine, "text" | "done">;

const TAG = "云笔记";
const CUT_AT = 200;
/** For this long a line may turn into any other text, as it does under an input method, and stay the same task. */
const STILL_TYPING = 2 * 60_000;

const FENCE_OR_TASK = /^[ \t]*(?:(`{3,})|[-*+] \[([ xX])\](?:[ \t]+(.*))?$)/gm;

/** Here a picture goes by its name: it makes a task as it always has. */
const titleFrom = (markdown: string) =>
  plainText(markdown.replace(/!?\[([^[\]]*)\]\([^()]*\)/g, "$1"))
    .replace(/(~~|==|`)(.+?)\1/g, "$2")
    .trim();

/** The task lines outside code, empty ones included. */
function readTaskLines(content: string): Line[] {
  const lines: Line[] = [];
  /** Of the code around a line. A shorter one inside is code, too. */
  let opened = "";
  for (const [, fence, box, text = ""] of content.matchAll(FENCE_OR_TASK)) {
    if (fence && !opened) opened = fence;
    else if (fence?.startsWith(opened)) opened = "";
    else if (!fence && !opened) {
      const title = cutText(titleFrom(text.slice(0, 10 * CUT_AT)), CUT_AT);
      lines.push({ text: title, done: box !== " " });
    }
  }
  return lines;
}

function isRewording(old: KnownLine, { text }: Line, now: number) {
  if (now - old.typed_at < STILL_TYPING) return true;
  const shared = old.text.length - difference(old.text, text).removed.length;
  return shared > 0 && shared * 2 >= Math.min(old.text.length, text.length);
}

/** For each line, what it was at the last save: the same text anywhere, or else the line that stood in its place. */
function pairLines(known: KnownLine[], lines: Line[], now: number): (KnownLine | undefined)[] {
  const byText = groupBy(known, ({ text }) => text);
  const same = lines.map(({ text }) => (text ? byText.get(text)?.shift() : undefined));
  const taken = new Set(same);
  const placeOf = new Map(known.map((line, index) => [line, index]));
  let next = 0;
  return lines.map((line, index) => {
    let old = same[index];
    if (!old) {
      const inPlace = known[next];
      if (inPlace && !taken.has(inPlace) && isRewording(inPlace, line, now)) old = inPlace;
      taken.add(old);
    }
    if (old) next = (placeOf.get(old) ?? 0) + 1;
    return old;
  });
}

/** Makes tasks of a note's task lines. Only what changed in the note since its last save reaches the tasks. */
export function createTaskLines(backend: Backend) {
  const todos = createTodos(backend);
  const changes = createChanges(backend);
  const links = createNoteLinks(backend);

  /** Call it in the transaction of the save. Gives the note's new `task_lines`. */
  return function follow(user: number, note: number, known: KnownLine[], content: string): KnownLine[] {
    const lines = readTaskLines(content);
    if (lines.length === 0) return [];
    const now = backend.clock.now().getTime();
    const linked = new Map(
      links
        .ofNote(user, note)
        .flatMap(({ type, target_id }) => (type === "todo" && todos.locate(user, target_id)) || [])
        .map((found) => [found.todo.id, found]),
    );
    const idByTitle = new Map([...linked.values()].map(({ todo }) => [todo.title, todo.id]));

    function taskFor({ text, done }: Line): KnownLine["task"] {
      const found = idByTitle.get(text);
      if (found) return { id: found, title: null };
      if (!text || done) return null;
      const { id } = changes.create(user, { title: text, tags: TAG }).todo;
      links.add(user, note, "todo", id);
      idByTitle.set(text, id);
      return { id, title: text };
    }

    function carryOver(line: Line, old: KnownLine): KnownLine["task"] {
      // A task that the line only found is not the line's to rename.
      const isLetGo = old.task?.title === null && line.text !== old.text;
      const task = old.task && !isLetGo ? old.task : taskFor(line);
      const found = task && linked.get(task.id);
      // Deleted or unlinked by the user. The line goes on naming it, so that it makes no other.
      if (!found || found.todo.deleted_at || found.role === "viewer") return task;

      const { title, completed } = found.todo;
      const patch: TodoPatch = {};
      if (line.text && line.text !== title && task.title === title) patch.title = line.text;
      if (line.done !== old.done && line.done !== completed) patch.completed = line.done;
      if (Object.keys(patch).length > 0) {
        for (const changed of changes.change(user, found, patch)) linked.set(changed.todo.id, changed);
      }
      if (patch.title) idByTitle.delete(title);
      return { id: task.id, title: patch.title ?? task.title };
    }

    // Earlier versions left the addresses of some links in the text. Read anew, such a line is still the same.
    const texts = new Set(lines.map(({ text }) => text));
    const read = known.map((old) => (texts.has(old.text) ? old : { ...old, text: titleFrom(old.text) }));
    const before = pairLines(read, lines, now);
    return lines.map((line, index) => {
      const old = before[index];
      if (!old) return { ...line, typed_at: now, task: taskFor(line) };
      return { ...line, typed_at: line.text === old.text ? old.typed_at : now, task: carryOver(line, old) };
    });
  };
}
