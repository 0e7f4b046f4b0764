/*
 * Finds accounts by part of their name or address, ignoring case.
 */
import type { MailConnection } from "common/webmail";

/**
 * A blank search keeps every account, since each text contains the empty one.
 */
export const searchAccounts = (accounts: MailConnection[], search: string) =>
  accounts.filter(({ name = "", email }) =>
    `${name} ${email}`.toLowerCase().includes(search.trim().toLowerCase()),
  );
