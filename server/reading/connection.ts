import { onWeReadClock, type ReadingConnection } from "common/reading";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { Refusal } from "../core/http";
import { defineKind } from "../core/kinds";
import { onePerOwner } from "../core/onePerOwner";
import { createSecrets } from "../core/secrets";
import { standInFields } from "../outside";
import { CodeRefused, openStandIn, WEREAD_SERVICE, type WeRead } from "../outside/weread";

/**
 * An empty sealed_code means there is no connection; is_expired then tells a refused code from one
 * that was ended or not yet made.
 */
interface Connection {
  sealed_code: string;
  is_expired: boolean;
  last_sync_at: string | null;
  last_error: string | null;
}
const CONNECTION = defineKind<Connection & Stored>("reading_connection");

const NONE: Connection = { sealed_code: "", is_expired: false, last_sync_at: null, last_error: null };

/**
 * With no code the error does not count: "" and is_expired true give "expired". With a code,
 * last_error "有 2 本书未能更新" gives "error", although the user stays connected.
 */
function statusOf({ sealed_code, is_expired, last_error }: Connection): ReadingConnection["status"] {
  if (!sealed_code) return is_expired ? "expired" : "disconnected";
  return last_error ? "error" : "connected";
}

export function createConnections(backend: Backend) {
  const { read: stored, change } = onePerOwner(backend.data.collection(CONNECTION), NONE);
  const secrets = createSecrets(backend);

  function state(user: number): ReadingConnection {
    const connection = stored(user);
    return {
      connected: connection.sealed_code !== "",
      status: statusOf(connection),
      last_sync_at: connection.last_sync_at,
      last_error: connection.last_error,
      ...standInFields(backend, user, WEREAD_SERVICE),
    };
  }

  // Returns the code still sealed, which ask keeps to recognise the connection it started with.
  function expectConnected(user: number) {
    const { sealed_code, is_expired } = stored(user);
    if (!sealed_code) throw is_expired ? new CodeRefused() : new Refusal(409, "请先连接微信读书");
    return sealed_code;
  }

  return {
    state,
    expectConnected,
    /** With the time as the hub's panel shows it. */
    shown(user: number): ReadingConnection {
      const connection = state(user);
      if (!connection.last_sync_at) return connection;
      // The clock is shifted before formatting, so the UTC text reads as WeRead's local time:
      // 16:30Z on 28 February becomes "2025-03-01 00:30".
      const wallTime = onWeReadClock(Date.parse(connection.last_sync_at)).toISOString();
      return { ...connection, last_sync_at: wallTime.slice(0, 16).replace("T", " ") };
    },
    async connect(user: number, code: string) {
      // Verified before anything is stored: if this throws, the former connection stays as it was.
      await openStandIn(backend, user, code).verify();
      change(user, { sealed_code: secrets.seal(code), is_expired: false, last_error: null });
    },
    disconnect: (user: number) => change(user, { sealed_code: "", is_expired: false, last_error: null }),
    noteSync: (user: number, outcome: Partial<Pick<Connection, "last_sync_at" | "last_error">>) =>
      change(user, outcome),

    /** Every question to WeRead goes through here, so that a refused code ends the connection wherever it shows. */
    async ask<Answer>(user: number, question: (weRead: WeRead) => Promise<Answer>, signal?: AbortSignal) {
      const sealed = expectConnected(user);
      try {
        const code = secrets.unseal(sealed);
        // Thrown inside the try, so an unreadable code ends the connection just as a refused one
        // does.
        if (code === undefined) throw new CodeRefused("保存的授权码已无法读取，请重新连接微信读书");
        return await question(openStandIn(backend, user, code, signal));
      } catch (error) {
        // The user may have connected anew while the question was under way. Then the stored seal
        // differs, and the new connection must not be marked as expired.
        if (error instanceof CodeRefused && stored(user).sealed_code === sealed) {
          change(user, { sealed_code: "", is_expired: true, last_error: error.message });
        }
        throw error;
      }
    },
  };
}
