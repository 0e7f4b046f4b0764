/*
 * Keeps one map for the whole module, from a capability to the components that draw its items in
 * place of the built-in look. Callers register a component and look it up by item, and the item's
 * type decides which of its fields is the key.
 */
import type { AgentAction, AgentArtifact, AgentRunItem, AgentRunResult } from "common/agent";
import type { ComponentType } from "react";

export interface ResultRendererRegistration {
  capability: string;
  renderAction?: ComponentType<{ item: AgentAction }>;
  renderArtifact?: ComponentType<{ artifact: AgentArtifact }>;
  renderResult?: ComponentType<{ result: AgentRunResult }>;
}

/**
 * The key type admits undefined for items that name no renderer; `register` stores strings only,
 * so such a lookup finds nothing.
 */
const registrations = new Map<string | undefined, ResultRendererRegistration>();

/** Lets a component take over the drawing of an action, a file or a result. */
export const resultRenderers = {
  // A second registration under the same capability takes the place of the first.
  register(registration: ResultRendererRegistration) {
    registrations.set(registration.capability, registration);
    return () => void registrations.delete(registration.capability);
  },
  resolve(item: AgentRunItem) {
    if (item.type === "action") return registrations.get(item.capability);
    if (item.type === "result") return registrations.get(item.result.ui?.renderer);
    return item.type === "artifact" ? registrations.get(item.artifact.renderer) : undefined;
  },
};
