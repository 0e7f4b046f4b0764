import type { User } from "common/account";
import type { Backend } from "../core/backend";
import { EVERYONE, type Stored } from "../core/data";
import { Refusal } from "../core/http";
import { defineKind } from "../core/kinds";

export interface Account extends Stored, Omit<User, "id"> {
  /** Salt and hash. */
  password: string;
}
const ACCOUNT = defineKind<Account>("account");

export function createAccounts({ data }: Backend) {
  const records = data.collection(ACCOUNT);
  return {
    /** The oldest first. */
    list: () => records.list(EVERYONE),
    find: (id: number) => records.get(EVERYONE, id),
    get(id: number): Account {
      const account = records.get(EVERYONE, id);
      if (!account) throw new Refusal(401, "账号已不存在，请重新登录");
      return account;
    },
    /** What an account is called in front of others; undefined once it is deleted. */
    nameOf(id: number): string | undefined {
      const account = records.get(EVERYONE, id);
      return account && (account.display_name || account.username);
    },
    /** Names that differ in case alone would be taken for each other. */
    named: (username: string) =>
      records.list(EVERYONE).find((account) => account.username.toLowerCase() === username.toLowerCase()),
    /** The first account of a fresh backend is its administrator. */
    add: (fields: Omit<Account, "id" | "revision" | "role">) =>
      records.insert(EVERYONE, { ...fields, role: records.list(EVERYONE).length === 0 ? "admin" : "user" }),
    update: (id: number, patch: Partial<Omit<Account, "id" | "revision">>) =>
      records.update(EVERYONE, id, patch),
    /** The record alone: `removeOwner` takes the account with all that it has. */
    remove: (id: number) => records.remove(EVERYONE, id),
  };
}

export const userOf = ({ password: _password, revision: _revision, ...user }: Account): User => user;
