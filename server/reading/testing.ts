/*
 * Enters a user on a test backend, has the desk issue a code and posts it as the API key, so a
 * test starts from a connected account.
 */
import { currentCode, WEREAD_DESK } from "../outside/weread";
import type { startBackend } from "../testing";

/** An account that has fetched the desk's code and entered it. */
export async function connectedReader(server: ReturnType<typeof startBackend>, name = "linxiao") {
  const call = server.enter(name);
  const atDesk = (action: string, form = {}) =>
    WEREAD_DESK.actions[action]?.(server.backend, call.userId, form);
  async function connect() {
    await atDesk("code");
    // The code is read after the desk action, since that step issues it.
    return call("POST /reading/connection", { api_key: currentCode(server.backend, call.userId) });
  }
  await connect();
  return Object.assign(call, { atDesk, connect });
}
