import { compareNames } from "common/collation";
import { isInTag } from "common/tag-paths";
import { DEFAULT_TAG_COLOR, SOURCE_TAGS, splitCodes } from "common/task-codes";
import type { TodoTag } from "common/tasks";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { notFound, Refusal } from "../core/http";
import { defineKind } from "../core/kinds";
import { createTodos } from "./todos";

interface StoredTag extends Stored, Pick<TodoTag, "name" | "color" | "sort_order"> {}
const TAG = defineKind<StoredTag>("todo_tag");

const pathAndAbove = (path: string) =>
  path.split("/").map((_, last, segments) => segments.slice(0, last + 1).join("/"));

/** The tags of a text with each path changed, or taken out where the change gives none. */
const changePaths = (tags: string | null, change: (path: string) => string | null) =>
  [...new Set(splitCodes(tags).flatMap((path) => change(path) ?? []))].join(",") || null;

const isSource = (name: string) => (SOURCE_TAGS as readonly string[]).includes(name);

/** An account's own tags, in its own tasks. Call changes in a transaction. */
export function createTags(backend: Backend) {
  const tags = backend.data.collection(TAG);
  const { todos, write } = createTodos(backend);

  function list(user: number): TodoTag[] {
    const texts = new Map<string, number>();
    for (const { tags: text, deleted_at } of todos.list(user)) {
      if (text && !deleted_at) texts.set(text, (texts.get(text) ?? 0) + 1);
    }
    const counts = new Map<string, number>();
    const used = new Set<string>();
    for (const [text, count] of texts) {
      const paths = splitCodes(text);
      for (const path of paths) used.add(path);
      // A task counts for the tags above its own too: choosing one of those shows it.
      for (const path of new Set(paths.flatMap(pathAndAbove)))
        counts.set(path, (counts.get(path) ?? 0) + count);
    }
    // Typing a tag is enough to have it.
    for (const { name } of tags.list(user)) used.delete(name);
    for (const name of used) {
      if (!isSource(name)) tags.insert(user, { name, color: DEFAULT_TAG_COLOR, sort_order: 0 });
    }
    return tags
      .list(user)
      .filter(({ name }) => !isSource(name))
      .map(({ id, name, color, sort_order }) => ({
        id,
        name,
        color,
        count: counts.get(name) ?? 0,
        sort_order,
      }))
      .sort((a, b) => a.sort_order - b.sort_order || compareNames(a.name, b.name));
  }

  function find(user: number, id: number): StoredTag {
    const tag = tags.get(user, id);
    if (!tag) throw notFound("标签不存在或已被删除");
    return tag;
  }

  /** In every task, also in the trash: a restored one must not bring an old path back. */
  function changeInTodos(user: number, change: (path: string) => string | null) {
    const touches = (text: string | null | undefined) =>
      splitCodes(text).some((path) => change(path) !== path);
    for (const todo of todos.list(user)) {
      const { tags, series } = todo;
      if (!touches(tags) && !touches(series?.tags)) continue;
      write(user, todo, {
        tags: changePaths(tags, change),
        series: series?.tags ? { ...series, tags: changePaths(series.tags, change) } : series,
      });
    }
  }

  function refuseKnown(user: number, name: string) {
    // Also gives a record to what has only been typed so far.
    list(user);
    if (tags.list(user).some((tag) => tag.name === name)) throw new Refusal(400, `已存在同名标签「${name}」`);
  }

  const show = (user: number, id: number) => {
    const { revision: _revision, ...tag } = find(user, id);
    return { ...tag, count: list(user).find((listed) => listed.id === id)?.count ?? 0 };
  };

  return {
    list,
    get: (user: number, id: number) => (tags.get(user, id) ? show(user, id) : undefined),
    create(user: number, name: string, color = DEFAULT_TAG_COLOR): TodoTag {
      refuseKnown(user, name);
      return show(user, tags.insert(user, { name, color, sort_order: 0 }).id);
    },
    /** A new path also moves every tag below the old one. */
    change(user: number, id: number, { name, color }: { name?: string; color?: string }): TodoTag {
      const old = find(user, id);
      if (color) tags.update(user, id, { color });
      if (name && name !== old.name) {
        refuseKnown(user, name);
        const rename = (path: string) =>
          isInTag(path, old.name) ? name + path.slice(old.name.length) : path;
        const moved = tags.list(user).filter((tag) => isInTag(tag.name, old.name));
        const staying = new Set(tags.list(user).map((tag) => tag.name));
        for (const tag of moved) staying.delete(tag.name);
        for (const tag of moved) {
          if (staying.has(rename(tag.name))) tags.remove(user, tag.id);
          else tags.update(user, tag.id, { name: rename(tag.name) });
        }
        changeInTodos(user, rename);
      }
      return show(user, id);
    },
    remove(user: number, id: number) {
      const gone = find(user, id).name;
      for (const tag of tags.list(user)) if (isInTag(tag.name, gone)) tags.remove(user, tag.id);
      changeInTodos(user, (path) => (isInTag(path, gone) ? null : path));
    },
  };
}
