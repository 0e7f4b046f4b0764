import type { AgentThread } from "common/agent";

export const AGENT_SECTIONS = { home: "助理", projects: "项目", skills: "官方技能", connectors: "连接器" };
export type AgentSection = keyof typeof AGENT_SECTIONS;

export function viewAt(search: string) {
  const query = new URLSearchParams(search);
  const threadId = query.get("thread");
  const projectId = query.get("project");
  const named = (["projects", "skills", "connectors"] as const).find((key) => key === query.get("section"));
  const section: AgentSection = projectId ? "projects" : threadId ? "home" : (named ?? "home");
  return { threadId, projectId, section };
}

export const sectionAddress = (section: AgentSection) =>
  section === "home" ? "/agent" : `/agent?section=${section}`;
export const projectAddress = (id: string) => `/agent?project=${encodeURIComponent(id)}`;
export const threadAddress = ({ id, projectId }: Pick<AgentThread, "id" | "projectId">) =>
  `/agent?${new URLSearchParams({ ...(projectId && { project: projectId }), thread: id })}`;

/**
 * Later tells whether the user is still there, and has not come to the same page anew. It asks the browser, which the
 * page follows a moment later.
 */
export function rememberVisit() {
  const visit = () => `${history.state?.key} ${location.hash}`;
  const before = visit();
  return () => visit() === before;
}

/** A path inside the client. Browsers read "//host" and "/\host" as another site. */
export const isOwnPath = (path: unknown): path is string =>
  typeof path === "string" && /^\/(?![/\\])/.test(path);
