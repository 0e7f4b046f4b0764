const MODULES: Record<string, string | undefined> = {
  "": undefined,
  login: undefined,
  register: undefined,
  "usage-insights": undefined,
  ai: "agent",
  home: "agent",
  workbench: "agent",
  agent: "agent",
  matrix: "todos",
  pomodoro: "todos",
  journal: "todos",
  todos: "todos",
  knowledge: "knowledge-bases",
  "knowledge-bases": "knowledge-bases",
  integrations: "settings",
  settings: "settings",
  calendar: "calendar",
  notes: "notes",
  "cloud-notes": "cloud-notes",
  reading: "reading",
  habits: "habits",
  passwords: "passwords",
  mail: "mail",
  anniversaries: "anniversaries",
  admin: "admin",
};

/** The module under which the use of a page counts, or none for pages that are not recorded. */
export function moduleForPath(path: string): string | undefined {
  if (/^\/admin\/usage(\/|$)/.test(path)) return undefined;
  const [, first = ""] = path.split("/");
  return Object.hasOwn(MODULES, first) ? MODULES[first] : "other";
}
