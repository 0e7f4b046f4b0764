import type { Room } from "../core/rooms";
import { createClientErrors } from "./client-errors";
import { diagnostics } from "./routes";

export const diagnosticsRoom: Room = {
  open: [diagnostics],
  removeOwner: (backend, owner) => createClientErrors(backend).removeOf(owner),
};
