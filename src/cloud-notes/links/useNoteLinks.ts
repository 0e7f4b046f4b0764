/*
 * Loads the tasks and events linked to one note and hands back functions that add or remove a
 * link. The answer to each change goes straight into the loaded data, so the list shows it without
 * another load. A new revision of the same note makes the links load again.
 */
import type { CloudNote } from "common/cloud-notes";
import { useEffect, useRef } from "react";
import { api } from "@/core/api";
import { useAttempt, useLoad } from "@/core/async";
import { useToast } from "@/core/ui";
import { itemsOf, type LinkItem } from "./link-items";

/** The tasks and events of the open note. */
export function useNoteLinks(note: Pick<CloudNote, "id" | "revision"> | null) {
  // An id of 0 stands for no note and keeps the load off.
  const { id, revision } = note ?? { id: 0, revision: 0 };
  const { data, set, reloadCached } = useLoad(id, () => api.cloudNotes.links(id), { enabled: id > 0 });
  const attempt = useAttempt();
  const toast = useToast();

  // A save may have made tasks of the note's task lines.
  const seen = useRef({ id, revision });
  useEffect(() => {
    // A change of id is left to the load, which takes the id itself.
    if (seen.current.id === id && seen.current.revision !== revision) reloadCached();
    seen.current = { id, revision };
  }, [id, revision, reloadCached]);

  return {
    items: itemsOf(data),
    add: (item: LinkItem) =>
      attempt("关联失败", async () => {
        set(await api.cloudNotes.addLink(id, item.type, item.id));
        toast.success(item.type === "todo" ? "已关联待办" : "已关联日程");
      }),
    remove: (item: LinkItem) =>
      attempt("取消关联失败", async () => set(await api.cloudNotes.removeLink(id, item.type, item.id))),
  };
}

export type NoteLinks = ReturnType<typeof useNoteLinks>;
