import type { startBackend } from "../testing";
import { deskAddress } from "./desk";

/** Presses a button at a user's desk, and gives what the desk says to it. */
export function deskOf(
  server: Pick<ReturnType<typeof startBackend>, "app" | "backend">,
  user: number,
  service: string,
) {
  return async (action: string, form: Record<string, string> = {}) => {
    const body = new URLSearchParams({ action, ...form });
    const response = await server.app.request(deskAddress(server.backend, user, service), {
      method: "POST",
      body,
    });
    const done = new URLSearchParams(response.headers.get("Location") ?? "").get("done");
    return done ?? `${response.status} ${/role="alert">(.*?)</.exec(await response.text())?.[1]}`;
  };
}
