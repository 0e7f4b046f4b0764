import { type ChildProcess, spawn } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createInterface } from "node:readline";
import type { User } from "common/account";

export interface Account {
  token: string;
  user: User;
  password: string;
}

/** A backend process of its own on a fresh data folder. */
export class Backend {
  #process: ChildProcess | undefined;
  #port = 0;
  administrator!: Account;
  readonly folder = mkdtempSync(join(tmpdir(), "quorvane-test-"));

  get origin() {
    return `http://127.0.0.1:${this.#port}`;
  }

  get pid() {
    return this.#process?.pid;
  }

  /** Starts it, or starts it again on the same port and the same data. */
  async start() {
    const args = ["--import", "tsx", "server/index.ts"];
    // While working on a page: TEST_CLIENT=dev serves the sources, so that nothing has to be built first.
    if (process.env.TEST_CLIENT === "dev") args.push("--dev");
    const child = spawn(process.execPath, args, {
      env: {
        ...process.env,
        PORT: String(this.#port),
        DATA_DIR: this.folder,
        TEST_LEVERS: "1",
        // No test talks to the model that the developer's shell names.
        AI_API_BASE: "",
        VAULT_URL: "",
        // As on a machine in UTC: the server then lives where the tests' browser does.
        TZ: "",
      },
      stdio: ["ignore", "pipe", "inherit"],
    });
    this.#process = child;
    for await (const line of createInterface({ input: child.stdout })) {
      const port = line.match(/http:\/\/[^:]+:(\d+)/)?.[1];
      if (port) {
        this.#port = Number(port);
        child.stdout.resume();
        return;
      }
    }
    throw new Error("The backend ended before it listened");
  }

  async stop(signal: NodeJS.Signals = "SIGTERM") {
    const child = this.#process;
    if (!child || child.exitCode !== null || child.signalCode !== null) return;
    const ended = new Promise((resolve) => child.once("exit", resolve));
    child.kill(signal);
    await ended;
  }

  async remove() {
    await this.stop("SIGKILL");
    // Windows lets go of a process's files a moment after its end.
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 10 });
  }

  /** Calls the API as an account, past the client. */
  async call<T = unknown>(
    account: { token: string },
    path: string,
    body?: unknown,
    method = body ? "POST" : "GET",
  ) {
    const response = await fetch(`${this.origin}/api${path}`, {
      method,
      headers: { Authorization: `Bearer ${account.token}`, "Content-Type": "application/json" },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    const answer = await response.json();
    if (!response.ok) throw new Error(`${method} ${path}: ${response.status} ${JSON.stringify(answer)}`);
    return answer as T;
  }

  /** Pulls one of the levers that only a test backend has. */
  async lever<T = unknown>(name: string, body: unknown = {}) {
    const response = await fetch(`${this.origin}/levers/${name}`, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(body),
    });
    if (!response.ok) throw new Error(`lever ${name}: ${response.status} ${await response.text()}`);
    return (await response.json()) as T;
  }
}
