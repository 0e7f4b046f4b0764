/*
 * Joins the reading routes, levers and agent rows into one room, whose lifecycle hooks all act on
 * the backend's shared sync.
 */
import type { Room } from "../core/rooms";
import { DESK_SECTIONS } from "../outside";
import { WEREAD_DESK } from "../outside/weread";
import { READING_AGENT_ROWS } from "./agent-rows";
import { readingLevers } from "./levers";
import { syncOf } from "./sync";
import { readingConnection, readingWorkspace } from "./workspace-routes";
import { readingCovers, readingYear } from "./year-routes";

export const readingRoom: Room = {
  open: [readingCovers],
  signedIn: [readingConnection, readingWorkspace, readingYear],
  levers: readingLevers,
  rows: [...READING_AGENT_ROWS, DESK_SECTIONS.row(WEREAD_DESK)],
  // Passes on what resumeAll returns, the function that stops the workers.
  start: (backend) => syncOf(backend).resumeAll(),
  reset: (backend) => syncOf(backend).stop(),
  // Removes the owner's job record and cancels its worker.
  removeOwner: (backend, owner) => syncOf(backend).forget(owner),
};
