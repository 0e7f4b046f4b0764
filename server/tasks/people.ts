import type { Account } from "../accounts/accounts";
import type { Backend } from "../core/backend";
import { EVERYONE } from "../core/data";

/** What an account is called in front of others; undefined once it is deleted. */
export function createNames({ data }: Backend) {
  const accounts = data.collection<Account>("account");
  return (id: number): string | undefined => {
    const account = accounts.get(EVERYONE, id);
    return account && (account.display_name || account.username);
  };
}
