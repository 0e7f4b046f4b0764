import { admin } from "./families/admin";
import { ai } from "./families/ai";
import { auth } from "./families/auth";
import { calendarEvents } from "./families/calendarEvents";
import { cloudNotes } from "./families/cloudNotes";
import { dataExport } from "./families/dataExport";
import { diagnostics } from "./families/diagnostics";
import { douyinFavorites } from "./families/douyinFavorites";
import { feishu } from "./families/feishu";
import { habits } from "./families/habits";
import { journals } from "./families/journals";
import { knowledge } from "./families/knowledge";
import { mail } from "./families/mail";
import { notes } from "./families/notes";
import { pomodoro } from "./families/pomodoro";
import { reading } from "./families/reading";
import { settings } from "./families/settings";
import { stats } from "./families/stats";
import { tags } from "./families/tags";
import { todoListFolders } from "./families/todoListFolders";
import { todoLists } from "./families/todoLists";
import { todoNotifications } from "./families/todoNotifications";
import { todoSections } from "./families/todoSections";
import { todos } from "./families/todos";
import { todoTags } from "./families/todoTags";
import { wechatCollector } from "./families/wechatCollector";

export { readServerSentEvents } from "./events";
export { anniversariesApi } from "./families/anniversaries";
export { knowledgeBasesApi } from "./families/knowledge-bases";
export { knowledgePreparationApi } from "./families/knowledge-preparation";
export { readingWorkspaceApi } from "./families/reading-workspace";
export { downloadBlob } from "./files";
export type * from "./records";
export {
  ApiError,
  authorizedFetch,
  clearRequestCache,
  getAuthToken,
  noteImageUrl,
  type RequestOptions,
  request,
  setUnauthorizedHandler,
} from "./request";

/** The server's REST interface, one member for each family of calls. */
export const api = {
  diagnostics,
  auth,
  admin,
  todos,
  todoLists,
  todoSections,
  todoNotifications,
  todoListFolders,
  todoTags,
  knowledge,
  wechatCollector,
  douyinFavorites,
  notes,
  cloudNotes,
  reading,
  tags,
  calendarEvents,
  journals,
  stats,
  habits,
  pomodoro,
  export: dataExport,
  settings,
  feishu,
  ai,
  mail,
};
