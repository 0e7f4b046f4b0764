/*
 * Joins the account routes, the levers and the removal of an owner into one room, and re-exports
 * what other folders use of accounts.
 */
import type { Room } from "../core/rooms";
import { createAccounts } from "./accounts";
import { accountLevers } from "./levers";
import { accounts } from "./routes";

export { type Account, createAccounts } from "./accounts";
export { expectAdministrator, requireAdministrator } from "./administrators";

export const accountsRoom: Room = {
  open: [accounts],
  levers: accountLevers,
  removeOwner: (backend, owner) => createAccounts(backend).remove(owner),
};
