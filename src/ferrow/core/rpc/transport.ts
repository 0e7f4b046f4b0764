import { isRecord, parseJson } from "common/json";
import type { MailFrameMessage } from "common/webmail";
import { acceptWithZone } from "@/core/acceptWithZone";
import { pageUser } from "../page-user";
import { takeEarlyAnswer } from "./early-answers";

export const API = "/ferrow/api";
export const RPC_ENDPOINT = `${API}/trpc`;

const SLOW = /mail\.send|mail\.retry\w*Sync|connections\.imap\.(create|test)/;
/** Such as a draft with its files, which a slow line takes its time to carry. */
const LARGE_BODY = 1_000_000;
/** Small, and shown as done already: they must arrive also when the frame goes meanwhile. */
const ACTIONS =
  /(mail\.(markAs\w+|toggle\w+|modifyLabels|bulkDelete|\w*noozeThreads|delete)|drafts\.delete)$/;

/** The browser refuses such requests when a few hundred are under way, as when a full bin is emptied. */
const MOST_KEPT_ALIVE = 100;
let keptAlive = 0;

let activeConnectionId: string | null = null;

export const getActiveConnectionId = () => activeConnectionId;
export function setActiveConnectionId(id: string | null | undefined) {
  activeConnectionId = id ?? null;
}

/** False where no page is around this one. */
export function tellHost(message: MailFrameMessage) {
  const isFramed = window.parent !== window;
  if (isFramed) window.parent.postMessage(message, location.origin);
  return isFramed;
}

export function withUser(given: HeadersInit | undefined) {
  const headers = new Headers(given);
  if (pageUser()) headers.set("X-Ferrow-User", pageUser());
  return headers;
}

function withConnection(given: HeadersInit | undefined) {
  const headers = withUser(given);
  if (activeConnectionId) headers.set("X-Ferrow-Connection", activeConnectionId);
  return headers;
}

/** What a model is asked does, and a list whose search names a day, such as "after:2027/1/2". */
const speaksOfDays = (address: string, body: string) =>
  /\/(ai|brain)\./.test(address) || (/\/mail\.list/.test(address) && /\d[/-]\d/.test(body));

/** There was no network when the call was made. */
export class NeverSent extends Error {}

/** What stands between us and the procedures answers in a form of its own, which the client would not read. */
async function inEnvelope(response: Response) {
  const body = parseJson(await response.text());
  const error = isRecord(body) ? body.error : undefined;
  const said = isRecord(error) && isRecord(error.json) ? error.json : { message: error };
  const message = typeof said.message === "string" ? said.message : "邮箱服务暂时异常，请稍后重试";
  const envelope = { error: { json: { code: -32603, ...said, message } } };
  // Older browsers have no `Response.json`.
  return new Response(JSON.stringify(envelope), { status: response.status });
}

export async function rpcFetch(address: RequestInfo | URL, request: RequestInit = {}) {
  const early = takeEarlyAnswer(String(address), request.body);
  const answered = early && (await early);
  if (answered) return answered;
  const isSlow = SLOW.test(String(address)) || String(request.body).length > LARGE_BODY;
  const timeOut = AbortSignal.timeout(isSlow ? 120_000 : 20_000);
  const keepalive =
    ACTIONS.test(String(address)) && String(request.body).length < 8000 && keptAlive < MOST_KEPT_ALIVE;
  const Failure = globalThis.navigator?.onLine === false ? NeverSent : Error;
  function fail(error: unknown): never {
    if (request.signal?.aborted) throw error;
    if (timeOut.aborted) throw new Error("请求超时，请检查网络后重试");
    throw new Failure("无法连接邮箱服务，请检查网络后重试");
  }
  if (keepalive) keptAlive++;
  const headers = withConnection(request.headers);
  if (speaksOfDays(String(address), String(request.body))) headers.set("Accept", acceptWithZone());
  const response = await fetch(address, {
    ...request,
    headers,
    keepalive,
    signal: request.signal ? AbortSignal.any([request.signal, timeOut]) : timeOut,
  })
    .finally(() => keepalive && keptAlive--)
    .catch(fail);
  // An answer can also break off halfway, or come from something else on the way.
  const whole = response.json.bind(response);
  response.json = () => whole().catch(fail);
  if (response.status === 401) tellHost({ type: "mail.reconnect" });
  const redirect = response.headers.get("X-Ferrow-Redirect");
  if (redirect && redirect !== location.pathname) location.assign(redirect);
  return response.ok ? response : inEnvelope(response);
}

/** The page around this frame, which stays when this one goes. */
export const hostWindow = () => globalThis.window?.frameElement?.ownerDocument.defaultView ?? undefined;

/** What the browser carries for a page that is gone, for all its requests together. */
const LEAVING_BYTES = 60_000;

/**
 * For "pagehide". A frame that is being removed runs no promise any more, so this begins the request itself. What is too
 * large to be carried is sent by the page around the frame, which stays. False where there is none.
 */
export function postWhileLeaving(path: string, input: unknown) {
  const body = JSON.stringify({ json: input });
  const keepalive = new Blob([body]).size <= LEAVING_BYTES;
  const carrier = keepalive ? globalThis : hostWindow();
  if (!carrier) return false;
  const headers = withConnection({ "Content-Type": "application/json" });
  carrier.fetch(`${RPC_ENDPOINT}/${path}`, { method: "POST", headers, body, keepalive }).catch(() => {});
  return true;
}
