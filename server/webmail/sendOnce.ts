import type { SendEmailRequest } from "common/webmail";
import { perBackend } from "../core/jobs";
import { sha256 } from "../core/sessions";
import type { Caller } from "./caller";
import { sendMail } from "./writing";

const REMEMBERED_MS = 3600_000;

const sendsOf = perBackend(() => new Map<string, ReturnType<typeof sendMail>>());

/** Whoever got no answer presses Send again. The same mail from the same draft then gets the first answer. */
export function sendOnce(caller: Caller, request: SendEmailRequest) {
  if (!request.draftId) return sendMail(caller, request);
  const sends = sendsOf(caller.backend);
  // A file that was read back from its draft has another date.
  const attachments = request.attachments?.map(({ name, size }) => [name, size]);
  const key = sha256(JSON.stringify([caller.owner, { ...request, attachments, writer: undefined }]));
  const sending = sends.get(key) ?? sendMail(caller, request);
  sends.set(key, sending);
  const forget = () => sends.delete(key);
  sending.then(() => setTimeout(forget, REMEMBERED_MS).unref(), forget);
  return sending;
}
