/*
 * Turns admin operations into HTTP calls under `/admin` and `/harness`. An entry builds a path and
 * perhaps a body, passes both to a helper from `./calls` and returns that helper's promise
 * untouched, so failures reach the caller as the helper raises them. Nothing is kept between
 * calls. The type arguments describe the expected answer to the compiler; no entry checks it at
 * run time.
 */
import type { SessionStart } from "common/account";
import type { AdminAuditEntry, AdminStats, AdminUser } from "common/admin";
import type { HarnessAuditHealth } from "common/agent-runs";
import type {
  AIConnectionTest,
  AIProfileList,
  AIProfilePayload,
  AIProviderProfile,
} from "common/ai-profiles";
import type { OfficialSkillVersion, SkillForm } from "common/skills";
import type { Credentials } from "./auth";
import { encodedQuery, get, type Id, post, put, remove } from "./calls";

/**
 * Encoding keeps the id within one path segment: "a/b" becomes `/admin/ai-profiles/a%2Fb`.
 */
const profilePath = (id: string) => `/admin/ai-profiles/${encodeURIComponent(id)}`;

export const admin = {
  login: (credentials: Credentials) => post<SessionStart>("/admin/login", credentials),

  getUsers: () => get<AdminUser[]>("/admin/users"),
  updateUser: (id: Id, patch: object) => put<AdminUser>(`/admin/users/${id}`, patch),
  deleteUser: (id: Id) => remove(`/admin/users/${id}`),
  getAdminStats: () => get<AdminStats>("/admin/stats"),
  // The limit goes out as given, without bounds: `getAudit(50)` asks for `/admin/audit?limit=50`.
  getAudit: (limit = 30) => get<AdminAuditEntry[]>(`/admin/audit?limit=${limit}`),

  getAIConfig: () => get("/admin/ai-config"),
  saveAIConfig: (config: object) => put("/admin/ai-config", config),
  // The settings to try travel in the body. The call allows 70 seconds, against 25 for model
  // discovery below.
  testAIConfig: (config: Partial<AIProfilePayload>) =>
    post<AIConnectionTest>("/admin/ai-config/test", config, { timeoutMs: 70_000 }),
  getAIProfiles: () => get<AIProfileList>("/admin/ai-profiles"),
  createAIProfile: (profile: Partial<AIProfilePayload>) =>
    post<AIProviderProfile>("/admin/ai-profiles", profile),
  updateAIProfile: (id: string, profile: Partial<AIProfilePayload>) =>
    put<AIProviderProfile>(profilePath(id), profile),
  deleteAIProfile: (id: string) => remove(profilePath(id)),
  // Sends no body; the id in the path alone picks the profile.
  activateAIProfile: (id: string) => post(`${profilePath(id)}/activate`),
  discoverAIModels: (connection: Partial<AIProfilePayload>) =>
    post<{ models: string[] }>("/admin/ai-models/discover", connection, { timeoutMs: 25_000 }),

  getHarnessAuditHealth: () => get<HarnessAuditHealth>("/harness/admin/audit-health"),
  inspectOfficialHarnessSkillSource: (source: object) =>
    post("/harness/official-skills/inspect-source", source),
  importOfficialHarnessSkill: (skill: Partial<SkillForm>) =>
    post<OfficialSkillVersion>("/harness/official-skills", skill),
  listOfficialHarnessSkillVersions: () =>
    get<OfficialSkillVersion[]>("/harness/official-skills/admin/versions"),
  /** Without a version every version is retired. */
  retireOfficialHarnessSkill: (id: string, version?: string) =>
    remove(`/harness/official-skills/${encodeURIComponent(id)}${encodedQuery("version", version)}`),
};
