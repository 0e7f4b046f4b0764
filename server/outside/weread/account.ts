import type { Backend } from "../../core/backend";
import type { Stored } from "../../core/data";
import { defineKind } from "../../core/kinds";
import { onePerOwner } from "../../core/onePerOwner";
import { type InventedBook, LIBRARY } from "./library";

/** A user's account on the stand-in's side, as the desk has left it. */
interface Played {
  /** Raised when the code expires: a code is signed with it, so that none has to be kept. */
  codeNumber: number;
  hasCode: boolean;
  isSlow: boolean;
  withholdsBooks: boolean;
  changes: Record<string, Partial<InventedBook>>;
}
const ACCOUNT = defineKind<Played & Stored>("weread_stand_in");

const UNTOUCHED: Played = {
  codeNumber: 1,
  hasCode: false,
  isSlow: false,
  withholdsBooks: false,
  changes: {},
};

export const SERVICE = "reading";
export const LABEL = "微信读书";

export function playedAccount({ data }: Backend, user: number) {
  const accounts = onePerOwner(data.collection(ACCOUNT), UNTOUCHED);
  const state = () => accounts.read(user);
  const change = (patch: Partial<Played>) => accounts.change(user, patch);

  return {
    state,
    change,
    books: () => LIBRARY.map((book) => ({ ...book, ...state().changes[book.id] })),
    changeBook(id: string, patch: Partial<InventedBook>) {
      const { changes } = state();
      change({ changes: { ...changes, [id]: { ...changes[id], ...patch } } });
    },
  };
}
