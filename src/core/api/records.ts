/**
 * Records of pages that are still to come, with the fields that the client already reads. A record that gets its
 * whole form moves to common, and its family takes it from there.
 */

type Fields = Record<string, unknown>;

export type { AiFollowup } from "common/agent-runs";

export type TodoComment = Fields;
export type TodoNotification = Fields;
