import { test as base } from "@playwright/test";
import { type Account, Backend } from "./backend";

interface TestFixtures {
  /** A new account. Its browser is signed in from the start, unless `signedIn` is off. */
  account: Account;
  signedIn: boolean;
}

let accounts = 0;

export async function register(backend: Backend): Promise<Account> {
  const username = `u${process.pid}_${Date.now().toString(36)}${accounts++}`.slice(-20);
  const password = "correct horse";
  const response = await fetch(`${backend.origin}/api/auth/register`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ username, email: "", password }),
  });
  if (!response.ok) throw new Error(`register: ${response.status} ${await response.text()}`);
  return { ...(await response.json()), password };
}

/** What the browser of a signed-in account holds. */
export function signedInState(backend: Backend, { token, user }: Account, origin = backend.origin) {
  const localStorage = [
    { name: "token", value: token },
    { name: "auth_user_cache", value: JSON.stringify(user) },
  ];
  return { cookies: [], origins: [{ origin, localStorage }] };
}

export const test = base.extend<TestFixtures, { backend: Backend }>({
  backend: [
    // biome-ignore lint/correctness/noEmptyPattern: the first argument must be destructured
    async ({}, use) => {
      const backend = new Backend();
      await backend.start();
      // The first account of a backend is its administrator; no test should be that by chance.
      backend.administrator = await register(backend);
      await use(backend);
      await backend.remove();
    },
    { scope: "worker" },
  ],
  baseURL: async ({ backend }, use) => use(backend.origin),
  account: async ({ backend }, use) => use(await register(backend)),
  signedIn: [true, { option: true }],
  storageState: async ({ backend, account, signedIn }, use) =>
    use(signedIn ? signedInState(backend, account) : undefined),
});

export { expect } from "@playwright/test";
