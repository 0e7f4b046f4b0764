/*
 * Pins down the rules for ordering accounts, for where a switch of mailbox leads and for which
 * queries it resets. The functions take all they need as arguments, so tables of inputs and
 * results suffice, with nothing rendered.
 */
import type { MailConnection } from "common/webmail";
import { expect, test } from "vitest";
import { inOrder, orderAfterMove, parseOrder } from "./account-order";
import { isAccountScopedQuery } from "./active-mailbox";
import { switchTarget } from "./switchTarget";

const accounts: MailConnection[] = ["a", "b", "c"].map((id) => ({ id, email: `${id}@example.com` }));
/**
 * These fill the 500 places that `parseOrder` keeps, so a "c" after them is cut off and has no
 * effect.
 */
const strangers = Array.from({ length: 500 }, (_, index) => `gone-${index}`);

// In the third row only "c" is known and comes first; "a" and "b" share the last place and keep
// their order, as the sort is stable.
test.each([
  ["nothing", null, "abc"],
  ["broken text", '["c"', "abc"],
  ["some accounts, among stale ids", '["gone", 7, "c"]', "cab"],
  ["more than is read", JSON.stringify([...strangers, "c"]), "abc"],
])("the order of accounts when %s is stored", (_, stored, expected) => {
  expect(inOrder(accounts, parseOrder(stored)).map(({ id }) => id)).toEqual([...expected]);
});

// "gone" has index -1, and one step on lies "a", a real neighbour. Only the check for a negative
// index refuses that move.
test.each([
  ["a", 1, ["b", "a", "c"]],
  ["c", -1, ["a", "c", "b"]],
  ["a", -1, undefined],
  ["c", 1, undefined],
  ["gone", 1, undefined],
] as const)("moving %s by %i", (id, step, expected) => {
  expect(orderAfterMove(accounts, id, step)).toEqual(expected);
});

// "all" drops the label, and a page outside "/mail/" falls back to the inbox.
test.each([
  ["/mail/unified", "7", undefined, undefined, "/mail/inbox"],
  ["/mail/sent", "7", undefined, undefined, "/mail/sent"],
  ["/settings/connections", "7", undefined, undefined, "/mail/inbox"],
  ["/mail/sent", "7", "inbox", "a&b", "/mail/inbox?labels=a%26b"],
  ["/mail/sent", "all", "inbox", "a", "/mail/unified"],
  ["/mail/sent", "all", "unread", undefined, "/mail/unified?folder=unread"],
])("from %s, choosing %s %s %s leads to %s", (path, account, folder, label, expected) => {
  expect(switchTarget(path, account, folder, label)).toBe(expected);
});

// True means that the query is reset.
test.each([
  [[["labels", "list"]], true],
  [[["mail", "listThreads"], { input: { folder: "inbox" } }], true],
  [[["mail", "listThreads"], { input: { connectionId: "7" } }], false],
  [[["mail", "listUnifiedInbox"], { input: {} }], false],
  [[["labels", "byAccount"], { connectionId: "7" }], false],
  [[["connections", "imap", "settings"]], false],
  [["ferrow-session"], false],
])("a change of mailbox drops %j: %s", (queryKey, expected) => {
  expect(isAccountScopedQuery({ queryKey })).toBe(expected);
});
