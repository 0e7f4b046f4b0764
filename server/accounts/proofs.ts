import type { Context } from "hono";
import { getCookie, setCookie } from "hono/cookie";
import { cookieReach, sha256 } from "../core/sessions";
import type { Account } from "./accounts";

/** Well beyond a remembered session, since it is of use once that has ended. */
const REMEMBERED_SECONDS = 90 * 86_400;

/** One for each account, since several people may use the browser. */
const cookieOf = ({ id }: Account) => `signed_in_${id}`;
/** Short, since the browser sends those of all accounts, and proxies refuse long heads. */
const proofOf = (session: string, { password }: Account) =>
  `${session}.${sha256(`proof ${session} ${password}`).slice(0, 22)}`;

/**
 * Lets the browser prove later that the account's owner has signed in there. It opens nothing, outlives a sign-out, and
 * ends with the password, whose salt and hash only the server knows.
 */
export function leaveProof(
  context: Context,
  account: Account,
  { id, remembered }: { id: number; remembered: boolean },
) {
  const maxAge = remembered ? REMEMBERED_SECONDS : undefined;
  const options = { ...cookieReach(context), path: "/api", maxAge };
  setCookie(context, cookieOf(account), proofOf(String(id), account), options);
}

/** Undefined for one that is forged or older than the password. */
export function findProof(context: Context, account: Account): string | undefined {
  const proof = getCookie(context, cookieOf(account)) ?? "";
  const [session = ""] = proof.split(".");
  return proof === proofOf(session, account) ? proof : undefined;
}
