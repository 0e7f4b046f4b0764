/*
 * Maps page names to components whose code is loaded on demand, and offers ways to load that code
 * early. An address is first turned into a page name, through the module list or from the path
 * itself, and the name is then looked up in the map. Names without a page are passed over quietly.
 */
import { moduleAtPath, NAV_MODULES } from "@/core/navigation";
import { fetched } from "./fetched";

export interface PageProps {
  /** The usage report covers all users. */
  aggregate?: boolean;
}

/**
 * Fixes the props type once, so every entry of the map can be rendered with the same props.
 */
const page = fetched<PageProps>;

/** Every page by name; a module's page stands under the module's key. */
export const PAGES = {
  agent: page(() => import("@/agent/AgentWorkspacePage")),
  "agent-hand-off": page(() => import("@/agent/HandOff")),
  todos: page(() => import("@/tasks/TodosPage")),
  matrix: page(() => import("@/tasks/matrix/EisenhowerMatrix")),
  calendar: page(() => import("@/calendar/CalendarPage")),
  anniversaries: page(() => import("@/calendar/anniversaries/AnniversariesPage")),
  habits: page(() => import("@/calendar/habits/HabitsPage")),
  notes: page(() => import("@/notes/NotesPageV2")),
  "cloud-notes": page(() => import("@/cloud-notes/CloudNotesPage")),
  mail: page(() => import("@/mail/MailWorkspacePage")),
  "mail-assistant": page(() => import("@/mail/MailInboxPage")),
  "mail-detail": page(() => import("@/mail/MailDetailPage")),
  reading: page(() => import("@/reading/ReadingWorkspaceRouter")),
  "knowledge-bases": page(() => import("@/knowledge/bases/KnowledgeBasesPage")),
  knowledge: page(() => import("@/knowledge/preparation/KnowledgePage")),
  passwords: page(() => import("@/calendar/vault/PasswordsPage")),
  settings: page(() => import("@/settings/SettingsPage")),
  "usage-insights": page(() => import("@/settings/usage/UsageInsightsPage")),
  "admin-dashboard": page(() => import("@/admin/dashboard/DashboardPage")),
  "admin-users": page(() => import("@/admin/users/UsersPage")),
  "admin-ai": page(() => import("@/admin/models/AISettingsPage")),
  "admin-skills": page(() => import("@/admin/skills/OfficialSkillsPage")),
};

export type PageKey = keyof typeof PAGES;

/** Fetches a page's code. A failure is silent: the page tells of it when it is opened. */
export async function preloadPage(key: string) {
  // Keys can come straight from an address; an own-property check keeps a name such as
  // "constructor" from finding something inherited.
  if (Object.hasOwn(PAGES, key)) await PAGES[key as PageKey].preload().catch(() => {});
}

export function fetchPageAt(address: string) {
  const [path = ""] = address.split("?");
  // An empty address or "/" means the agent page. For "/notes?capture=text" the query is cut off
  // first; if no module claimed "/notes", the name would still be "notes".
  const key = path.length > 1 ? (moduleAtPath(NAV_MODULES, path)?.key ?? path.slice(1)) : "agent";
  return preloadPage(key);
}
