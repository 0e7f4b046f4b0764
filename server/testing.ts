import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createAccounts } from "./accounts";
import { createApp, ROOMS } from "./app";
import type { Backend } from "./core/backend";
import { openData } from "./core/data";
import { refuseLoneWrites } from "./core/lone-writes";
import { createSessions } from "./core/sessions";

refuseLoneWrites();

/** A backend in a folder of its own, called without a port. Background work waits for `startRooms`. */
export function startBackend(time = new Date(), folder = mkdtempSync(join(tmpdir(), "backend-"))) {
  const data = openData(folder);
  const backend: Backend = { data, folder, clock: { now: () => new Date(time) }, rooms: ROOMS };
  const app = createApp(backend);

  /** Calls "GET /todos" or "POST /todos" with a JSON body; the answer is parsed. */
  function client(token = "", zone = "") {
    return async (route: string, body?: unknown) => {
      const [method = "", path = ""] = route.split(" ");
      const response = await app.request(`/api${path}`, {
        method,
        headers: {
          ...(token && { Authorization: `Bearer ${token}` }),
          ...(zone && { Accept: `*/*;zone=${zone}` }),
        },
        body: body === undefined ? undefined : JSON.stringify(body),
      });
      // biome-ignore lint/suspicious/noExplicitAny: tests look into answers of every family
      return { status: response.status, body: (await response.json()) as any, headers: response.headers };
    };
  }

  return {
    app,
    backend,
    client,
    async signUp(username: string) {
      const { body } = await client()("POST /auth/register", { username, email: "", password: "password" });
      return Object.assign(client(body.token), {
        token: body.token as string,
        userId: body.user.id as number,
      });
    },
    /** An account without a password, signed in at once: hashing takes longer than most tests. */
    enter(username: string) {
      const { id: userId, token } = data.transaction(() => {
        const { id } = createAccounts(backend).add({
          username,
          display_name: "",
          email: "",
          avatar: null,
          password: "",
          created_at: backend.clock.now().toISOString(),
        });
        return { id, token: createSessions(backend).open(id, true) };
      });
      return Object.assign(client(token), { token, userId });
    },
    passTime(milliseconds: number) {
      time = new Date(time.getTime() + milliseconds);
    },
    close() {
      data.close();
      // There the database's files stay open until its statements are collected, and no open file can be removed.
      if (process.platform !== "win32") rmSync(folder, { recursive: true });
    },
  };
}
