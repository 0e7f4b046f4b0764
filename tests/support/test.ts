import { test as base } from "@playwright/test";
import { type Account, Backend } from "./backend";

interface TestFixtures {
  /** A new account. Its browser is signed in from the start, unless `signedIn` is off. */
  account: Account;
  signedIn: boolean;
  /** Whether the client fetches other modules ahead of time, as it does for users. */
  prefetch: boolean;
}

let accounts = 0;

export async function register(backend: Backend): Promise<Account> {
  const username = `u${process.pid}_${Date.now().toString(36)}${accounts++}`.slice(-20);
  const password = "correct horse";
  return { ...(await backend.lever<Omit<Account, "password">>("account", { username, password })), password };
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
  prefetch: [false, { option: true }],
  context: async ({ context, prefetch }, use) => {
    if (!prefetch) await context.addInitScript("window.withoutPrefetch = true");
    await use(context);
  },
  storageState: async ({ backend, account, signedIn }, use) =>
    use(signedIn ? signedInState(backend, account) : undefined),
});

export { expect } from "@playwright/test";
