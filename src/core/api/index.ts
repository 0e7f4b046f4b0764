export { readServerSentEvents } from "./events";
/**
 * The server's REST interface, one member for each family of calls. Write `api.family` in full: a page then brings
 * only the families that it calls, while `api` handed on as a value brings them all.
 */
export * as api from "./families";
export { agentWorkspaceApi } from "./families/agent-workspace";
export { anniversariesApi } from "./families/anniversaries";
export { pause } from "./families/calls";
export { knowledgeBasesApi } from "./families/knowledge-bases";
export { knowledgePreparationApi } from "./families/knowledge-preparation";
export { readingWorkspaceApi } from "./families/reading-workspace";
export {
  ApiError,
  authorizedFetch,
  CACHE_LIFETIME_MS,
  clearRequestCache,
  fresh,
  getAuthToken,
  noteImageUrl,
  renewToken,
  request,
  setUnauthorizedHandler,
} from "./request";
