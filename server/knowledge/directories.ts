import {
  childrenOf,
  folderSegments,
  type KnowledgeDirectory,
  parentOf,
  sortDirectories,
} from "common/knowledge-bases";
import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import { createBases } from "./bases";
import { DIRECTORY, QUIETLY } from "./records";

const show = ({ id, path, sort_order }: KnowledgeDirectory): KnowledgeDirectory => ({ id, path, sort_order });

export function createDirectories(backend: Backend) {
  const { data } = backend;
  const directories = data.collection(DIRECTORY);
  const { touch } = createBases(backend);

  const list = (user: number, base: number) =>
    sortDirectories(directories.list(user).filter(({ base_id }) => base_id === base)).map(show);

  function number(user: number, ids: number[]) {
    for (const [sort_order, id] of ids.entries()) directories.update(user, id, { sort_order }, QUIETLY);
  }

  function add(user: number, base: number, path: string, place: "first" | "last") {
    const siblings = childrenOf(list(user, base), parentOf(path)).map(({ id }) => id);
    const sort_order = place === "first" ? 0 : siblings.length;
    const directory = directories.insert(user, { base_id: base, path, sort_order });
    if (place === "first") number(user, [directory.id, ...siblings]);
    return show(directory);
  }

  return {
    directories,
    list,
    create(user: number, base: number, wanted: { path: string; chapter_zero: boolean }) {
      const [chapter, name] = folderSegments(wanted.path);
      if (!chapter) throw new Refusal(400, "目录名称不能为空");
      if (wanted.path.split("/").filter((piece) => piece.trim()).length > 2) {
        throw new Refusal(400, "目录最多支持两级");
      }
      const path = name ? `${chapter}/${name}` : chapter;
      const used = list(user, base).map((directory) => directory.path);
      if (used.includes(path)) throw new Refusal(409, "这个目录已经存在");
      const isChapterZero = wanted.chapter_zero && !name;
      return data.transaction(() => {
        // Without a record of its chapter a directory could not be ordered.
        if (name && !used.includes(chapter)) add(user, base, chapter, "last");
        touch(user, base, isChapterZero ? { chapter_start: 0 } : {});
        return add(user, base, path, isChapterZero ? "first" : "last");
      });
    },
    reorder(user: number, base: number, parent: string, ids: number[]) {
      const siblings = childrenOf(list(user, base), parent);
      if (ids.length !== siblings.length || !siblings.every(({ id }) => ids.includes(id))) {
        throw new Refusal(409, "目录已有变化，请刷新后重新排序");
      }
      data.transaction(() => {
        number(user, ids);
        touch(user, base);
      });
    },
  };
}
