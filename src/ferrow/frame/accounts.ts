import type { MailConnection } from "common/webmail";
import { createContext, use } from "react";

export const ACCOUNTS_PATH = "/settings/connections";

export interface MailAccountsContextValue {
  /** In the user's order. */
  accounts: MailConnection[];
  activeId: string | undefined;
  unified: boolean;
  /** A switch runs, or a new mail is being written. */
  busy: boolean;
  loading: boolean;
  error: string | undefined;
  retry(): void;
  disconnectedIds: string[];
  /** `account` is a mailbox's id or "all". False when the switch was refused or has failed. */
  switchMailbox(account: string, folder?: string, label?: string): Promise<boolean>;
  moveAccount(id: string, step: 1 | -1): void;
}

export const MailAccountsContext = createContext<MailAccountsContextValue | null>(null);

/** Null outside the frame. */
export const useMailAccounts = () => use(MailAccountsContext);

export const accountName = ({ name, email }: MailConnection) => name || email.replace(/@.*/, "");
