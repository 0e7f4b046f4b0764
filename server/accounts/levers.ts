/*
 * Adds an account straight to the store, without the checks of registration, and answers with an
 * open session for it.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createSessions } from "../core/sessions";
import { createAccounts, userOf } from "./accounts";
import { hashPassword } from "./passwords";

const credentialsSchema = z.object({ username: z.string(), password: z.string() });

/** A signed-in account at once: the same password is hashed only the first time. */
export function accountLevers(backend: Backend) {
  // Keyed by the password, so accounts with the same one share salt and hash. It lasts as long as
  // the app built by this call.
  const hashes = new Map<string, string>();
  return new Hono().post("/account", async (context) => {
    const { username, password } = await readBody(context, credentialsSchema);
    // Two first requests at once may both hash; either result fits the password.
    const hash = hashes.get(password) ?? (await hashPassword(password));
    hashes.set(password, hash);
    const account = createAccounts(backend).add({
      username,
      password: hash,
      email: "",
      display_name: "",
      avatar: null,
      created_at: backend.clock.now().toISOString(),
    });
    return context.json({ token: createSessions(backend).open(account.id, true), user: userOf(account) });
  });
}
