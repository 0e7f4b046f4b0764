import { api, knowledgeBasesApi, readingWorkspaceApi } from "@/core/api";
import { type PageKey, preloadPage } from "../pages";

/** Modules whose pages do not stand under the module's own key alone. */
const PAGES_OF: Record<string, PageKey[]> = { weread: ["reading"], mail: ["mail", "mail-assistant"] };

export async function preloadModuleChunk(key: string): Promise<void> {
  await Promise.all((PAGES_OF[key] ?? [key]).map(preloadPage));
}

const readingData = () => [readingWorkspaceApi.get()];
const knowledgeData = () => [knowledgeBasesApi.list()];

/** What the pages ask for when they open; the request cache then has it. */
const FIRST_REQUESTS: Record<string, () => Promise<unknown>[]> = {
  todos: () => [
    api.todos.list(),
    api.todoLists.list(),
    api.todoListFolders.list(),
    api.todoSections.list(),
    api.todos.tags(),
  ],
  notes: () => [api.notes.listPage({ sort: "created_desc" }), api.tags.list(), api.notes.stats()],
  // The page asks anew, since this answer is never kept. It is only for the server, which has sorted the notes by then.
  "cloud-notes": () => [api.cloudNotes.list({ summary: true, limit: 0 })],
  habits: () => [api.habits.list(false), api.habits.list(true)],
  knowledge: knowledgeData,
  "knowledge-bases": knowledgeData,
  reading: readingData,
  weread: readingData,
};

const warming = new Set<string>();

/** Asks for the first data of a module's page, once at a time. */
export async function warmModuleData(key: string): Promise<void> {
  const requests = FIRST_REQUESTS[key];
  if (!requests || warming.has(key)) return;
  warming.add(key);
  await Promise.allSettled(requests());
  warming.delete(key);
}
