import type { Account } from "../accounts";
import type { Backend } from "../backend";
import { EVERYONE } from "../data";

/** What an account is called in front of others; undefined once it is deleted. */
export function openNames({ data }: Backend) {
  const accounts = data.collection<Account>("account");
  return (id: number): string | undefined => {
    const account = accounts.get(EVERYONE, id);
    return account && (account.display_name || account.username);
  };
}
