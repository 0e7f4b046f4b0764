import { countedAs } from "../admin";
import type { Room } from "../core/rooms";
import { TASK_RESOURCES } from "./agent-resources";
import { TASK_TOOLS } from "./agent-tools";
import { taskLevers } from "./levers";
import { forgetHeldLists } from "./news";
import { TODO } from "./records";
import { todoAttachments } from "./routes/attachments";
import { todoListFolders } from "./routes/list-folders";
import { todoLists } from "./routes/lists";
import { todoQuickNotes } from "./routes/quick-notes";
import { todoSections } from "./routes/sections";
import { todoTags } from "./routes/tags";
import { todos } from "./routes/todos";
import { createSharing } from "./sharing";

export { WHEN_TODOS_ERASED } from "./belongings";
export { newTodo } from "./bodies";
export { createChanges } from "./changes";
export type { TodoPatch } from "./records";
export { createTodos } from "./todos";
export { createTrash } from "./trash";
export { descendantsOf } from "./tree";

export const tasksRoom: Room = {
  // The tags stand before `todos`, which takes any one segment for an id.
  signedIn: [todoTags, todos, todoAttachments, todoQuickNotes, todoLists, todoListFolders, todoSections],
  levers: taskLevers,
  rows: [...TASK_RESOURCES, ...TASK_TOOLS, countedAs("total_todos", TODO)],
  removeOwner(backend, owner) {
    createSharing(backend).endAll(owner);
    forgetHeldLists(backend);
  },
};
