import { difference } from "common/difference";
import { groupBy } from "common/groupBy";
import { cutText } from "common/text";
import { plainText } from "common/typed-markup";
import type { Backend } from "../core/backend";
import { createChanges, createTodos, type TodoPatch } from "../tasks";
import { createNoteLinks } from "./links";
import type { KnownLine, StoredCloudNote } from "./records";

type Line = Pick<KnownLine, "text" | "done" | "enclosed" | "isOld">;

const TAG = "云笔记";
const CUT_AT = 200;
/** For this long a line may turn into any other text, as it does under an input method, and stay the same task. */
const STILL_TYPING = 2 * 60_000;

const PARTS =
  /^[ \t]*(?:(`{3,})|[-*+] \[([ xX])\](?:[ \t]+(.*))?$|(>.*(?:\r?\n[ \t]*>.*)*)|(?!\s).*?\|(.*))/gm;

/** Here a picture goes by its name: it makes a task as it always has. */
const titleFrom = (markdown: string) =>
  plainText(markdown.replace(/!?\[([^[\]]*)\]\([^()]*\)/g, "$1"))
    .replace(/(~~|==|`)(.+?)\1/g, "$2")
    .trim();

/** The task lines outside code, empty ones included. */
export function readTaskLines(content: string, enclosed?: boolean, lines: Line[] = []): Line[] {
  /** Of the code around a line. A shorter one inside is code, too. */
  let opened = "";
  for (const [, fence, box, text = "", quote, row] of content.matchAll(PARTS)) {
    if (fence && !opened) opened = fence;
    else if (fence?.startsWith(opened)) opened = "";
    else if (fence || opened) continue;
    else if (quote) readTaskLines(quote.replace(/^[ \t>]+/gm, ""), true, lines);
    else if (row) {
      const cells = row.replace(/(?<!\\)(?:\||<br>)/g, "\n").replaceAll("\\|", "|");
      readTaskLines(cells, true, lines);
    } else if (box) {
      const title = cutText(titleFrom(text.slice(0, 10 * CUT_AT)), CUT_AT);
      lines.push({ text: title, done: box !== " ", enclosed });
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
function pairLines(known: KnownLine[], lines: Line[], now: number): Map<Line, KnownLine> {
  const before = new Map<Line, KnownLine>();
  const left = new Set(known);
  function pair(line: Line, old: KnownLine | undefined) {
    if (!old) return;
    before.set(line, old);
    left.delete(old);
  }

  // First those that stay in their list or table, so that none of them loses its task to another of the same text.
  // Taken from the end, which costs the same however many there are.
  const bySurroundings = groupBy(known.toReversed(), ({ text, enclosed }) => `${enclosed} ${text}`);
  for (const line of lines)
    if (line.text) pair(line, bySurroundings.get(`${line.enclosed} ${line.text}`)?.pop());
  const moved = groupBy([...left].toReversed(), ({ text, isOld }) => !isOld && text);
  for (const line of lines)
    if (line.text && !line.isOld && !before.has(line)) pair(line, moved.get(line.text)?.pop());
  // A row of a table is no rewording of a list's line.
  for (const isEnclosed of [undefined, true]) {
    const places = known.filter(({ enclosed }) => enclosed === isEnclosed);
    const placeOf = new Map(places.map((old, index) => [old, index]));
    let next = 0;
    for (const line of lines.filter(({ enclosed }) => enclosed === isEnclosed)) {
      const inPlace = places[next];
      if (!before.has(line) && inPlace && left.has(inPlace) && isRewording(inPlace, line, now))
        pair(line, inPlace);
      const old = before.get(line);
      next = ((old && placeOf.get(old)) ?? next - 1) + 1;
    }
  }
  return before;
}

/** What the last save knew. Of a note that was last saved before boxes in quotes and tables made tasks, these too. */
function withOldBoxes(known: KnownLine[], content: string): KnownLine[] {
  if (known.some(({ enclosed }) => enclosed)) return known;
  const boxes = readTaskLines(content).filter(({ enclosed }) => enclosed);
  return [...known, ...boxes.map((line) => ({ ...line, isOld: true, typed_at: 0, task: null }))];
}

/** Every line and cell as it stands: one without a box is its words. */
const plainTexts = (content: string) => new Set(content.split(/[\n>|]|<br>/).map((text) => text.trim()));

/** Makes tasks of a note's task lines. Only what changed in the note since its last save reaches the tasks. */
export function createTaskLines(backend: Backend) {
  const todos = createTodos(backend);
  const changes = createChanges(backend);
  const links = createNoteLinks(backend);

  /** Call it in the transaction of the save, with the note as it was. Gives its new `task_lines`. */
  return function follow(
    user: number,
    { id: note, task_lines = [], content: last }: Pick<StoredCloudNote, "id" | "task_lines" | "content">,
    content: string,
  ): KnownLine[] {
    const known = withOldBoxes(task_lines, last);
    const oldTexts = new Set(known.flatMap(({ isOld, text }) => (isOld ? text : [])));
    const lines = readTaskLines(content).map((line) =>
      // Wherever it stands now: a merge of two versions may double a whole table.
      line.enclosed && oldTexts.has(line.text) ? { ...line, isOld: true } : line,
    );
    if (lines.length + known.length === 0) return [];
    const now = backend.clock.now().getTime();
    const linked = new Map(
      links
        .ofNote(user, note)
        .flatMap(({ type, target_id }) => (type === "todo" && todos.locate(user, target_id)) || [])
        .map((found) => [found.todo.id, found]),
    );
    const idByTitle = new Map([...linked.values()].map(({ todo }) => [todo.title, todo.id]));

    const made: number[] = [];
    /** Each new task stands above the last one: to look for its place takes the longer, the more tasks there are. */
    let sort_order: number | undefined;
    function taskFor({ text, done }: Line): KnownLine["task"] {
      const found = idByTitle.get(text);
      if (found) return { id: found, title: null };
      if (!text || done) return null;
      const { todo } = changes.create(user, { title: text, tags: TAG, sort_order });
      const { id } = todo;
      sort_order = todo.sort_order - 1;
      made.push(id);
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
    const next = lines.map((line): KnownLine => {
      const old = before.get(line);
      if (line.isOld && !old?.task) return { ...line, typed_at: 0, task: null };
      if (!old) return { ...line, typed_at: now, task: taskFor(line) };
      return { ...line, typed_at: line.text === old.text ? old.typed_at : now, task: carryOver(line, old) };
    });
    links.add(user, note, "todo", made);
    // What is cut out now may be pasted back after the next save. Who only takes the box away may want a task of it.
    const found = new Set(before.values());
    const gone = read.filter((old) => old.isOld && !found.has(old));
    const [stood, plain] = gone.length > 0 ? [last, content].map(plainTexts) : [];
    return [...next, ...gone.filter(({ text }) => stood?.has(text) || !plain?.has(text))];
  };
}
