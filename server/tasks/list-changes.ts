import { isInboxName } from "common/tasks";
import type { z } from "zod";
import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import { createActivity } from "./activity";
import type { listPatch, newList } from "./bodies";
import { createFolders } from "./folders";
import { createLists } from "./lists";
import { createSections } from "./sections";
import { createSharing } from "./sharing";
import { createTodos } from "./todos";

/** Pages show every list of such a name as the one inbox. */
function refuseInboxName(name: string) {
  if (isInboxName(name)) throw new Refusal(400, "已经有收集箱了，请换一个名称");
}

/** How lists come, change and go. Call these in a transaction. */
export function createListChanges(backend: Backend) {
  const { lists, memberships, lastOrder, inboxOf, toRead, toOwn } = createLists(backend);
  const { todos, write } = createTodos(backend);
  const folders = createFolders(backend);
  const { sections, of: sectionsOf } = createSections(backend);
  const activity = createActivity(backend);
  const sharing = createSharing(backend);

  return {
    create(user: number, wanted: z.infer<typeof newList>) {
      refuseInboxName(wanted.name);
      return lists.insert(user, {
        ...wanted,
        folder_id: folders.known(user, wanted.folder_id),
        sort_order: lastOrder(user),
        inbox: false,
      });
    },

    change(user: number, id: number, wanted: z.infer<typeof listPatch>) {
      const { list, role } = toRead(user, id);
      const patch = { ...wanted };
      if (patch.folder_id !== undefined) patch.folder_id = folders.known(user, patch.folder_id);
      if (role === "owner") {
        if (patch.name !== undefined && patch.name !== list.name) {
          if (list.inbox) throw new Refusal(400, "收集箱不能重命名");
          refuseInboxName(patch.name);
        }
        lists.update(user, id, patch);
        return;
      }
      // A member arranges a shared list among the own ones, and changes nothing for the others.
      const { folder_id, sort_order, ...ownersOnly } = patch;
      if (Object.keys(ownersOnly).length > 0) toOwn(user, id);
      const place = memberships.list(user).find(({ list_id }) => list_id === id);
      if (place) {
        memberships.update(user, place.id, {
          folder_id: folder_id === undefined ? place.folder_id : folder_id,
          sort_order: sort_order ?? place.sort_order,
        });
      }
    },

    /** Its tasks go to the inbox: one unconfirmed click must destroy none. */
    remove(user: number, id: number) {
      if (toOwn(user, id).inbox) throw new Refusal(400, "收集箱不能删除");
      const inbox = inboxOf(user).id;
      for (const todo of todos.list(user)) {
        if (todo.list_id !== id) continue;
        const assignee_id = todo.assignee_id === user ? user : null;
        write(user, todo, { list_id: inbox, section_id: null, assignee_id });
        activity.write(user, todo.id, user, "moved");
      }
      for (const section of sectionsOf(user, id)) sections.remove(user, section.id);
      sharing.dissolve(id);
      lists.remove(user, id);
    },
  };
}
