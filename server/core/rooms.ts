import type { Hono, MiddlewareHandler } from "hono";
import type { Backend } from "./backend";
import type { SignedIn } from "./http";
import { noteLeftovers, wipeLeftovers } from "./leftovers";
import type { GivenRow } from "./tables";

/** Routes that name their full paths below /api. */
type Family = (backend: Backend) => Hono<SignedIn>;

/** What a room's index.ts gives to the house. */
export interface Room {
  /** These decide themselves who may call them. */
  open?: Family[];
  /** These know who is asking, in `context.var.userId`. */
  signedIn?: Family[];
  /** The same; whoever is no administrator gets a 403. */
  administrators?: Family[];
  /** Stands around every call below /api, whichever room answers it. */
  aroundCalls?(backend: Backend): MiddlewareHandler<SignedIn>;
  /** Routes outside /api, with their full paths and without a sign-in. */
  besideApi?(backend: Backend): Hono;
  /** Routes below /levers, for tests alone. */
  levers?(backend: Backend): Hono;
  /** For the lever that empties the backend: removes what the room keeps beside records and uploads. */
  reset?(backend: Backend): Promise<void> | void;
  /** Its rows in the tables of other rooms. */
  rows?: GivenRow[];
  /** Begins its background work and gives what ends it. The data stays open until that has finished. */
  start?(backend: Backend): () => Promise<void> | void;
  /**
   * Undoes what ties an owner to others, in the transaction that removes the owner. The owner's records are still
   * there; they and the files that their kinds name go by themselves.
   */
  removeOwner?(backend: Backend, owner: number): void;
  /** After an owner was removed: wipes what is still readable of it in the room's own files. */
  wipeRemoved?(backend: Backend): void;
}

/** Begins the background work of all rooms and gives what ends it. */
export function startRooms(backend: Backend): () => Promise<void> {
  const stops = backend.rooms.flatMap((room) => room.start?.(backend) ?? []);
  const wiped = wipeLeftovers(backend);
  return async () => {
    await wiped;
    // One room that fails to stop must not keep the others running.
    const results = await Promise.allSettled(stops.map(async (stop) => stop()));
    for (const result of results) if (result.status === "rejected") console.error(result.reason);
  };
}

/** Removes an account with everything that it has. What `alongside` writes stands or falls with that. */
export async function removeOwner(backend: Backend, owner: number, alongside?: () => void) {
  const { data, rooms } = backend;
  data.transaction(() => {
    for (const room of rooms) room.removeOwner?.(backend, owner);
    noteLeftovers(backend, data.removeOwner(owner));
    alongside?.();
  });
  data.shutOut(owner);
  await wipeLeftovers(backend);
}
