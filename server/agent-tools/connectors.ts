import type { Backend } from "../core/backend";
import { defineTable } from "../core/tables";

/** An outside service that the agent may use once the user has granted scopes of it. */
export interface Connector {
  id: string;
  label: string;
  scopes: string[];
  /** Under this name a skill can require it. */
  capability?: string;
  readiness(backend: Backend, user: number): { state: "ready" | "not_configured"; message: string };
  /** Where the user can close parts of the service itself: the scopes that are left. */
  openScopes?(backend: Backend, user: number): string[];
}

export const AGENT_CONNECTORS = defineTable<Connector>();
