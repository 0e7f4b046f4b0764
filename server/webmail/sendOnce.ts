import type { SendEmailRequest } from "common/webmail";
import { Refusal } from "../core/http";
import { perBackend } from "../core/jobs";
import { sha256 } from "../core/sessions";
import { type Caller, toId } from "./caller";
import { isSent, keepLastSave, lastSaveOf } from "./last-saves";
import { sendMail } from "./writing";

const REMEMBERED_MS = 3600_000;

type Sending = ReturnType<typeof sendMail>;

const sendsOf = perBackend(() => new Map<string, Sending>());
/** By draft, the mail that is on its way. */
const underWay = perBackend(() => new Map<string, Sending>());

/** Two windows may have one draft open. Only the first send goes by itself; the next is the user's decision. */
async function sendUnlessSent(caller: Caller, request: SendEmailRequest) {
  const { writer, draftId, sendsAgain } = request;
  if (!sendsAgain && isSent(caller, toId(draftId), writer))
    throw new Refusal(409, "这封邮件已经发送过了，没有再次发送");
  const answer = await sendMail(caller, request);
  if (!writer) return answer;
  // A save that the mail has overtaken may still come.
  const number = writer.number ?? lastSaveOf(caller, writer)?.number ?? 0;
  const time = caller.backend.clock.now().getTime();
  keepLastSave(caller, { key: writer.key, number, draft: toId(draftId), time, isSent: true });
  return answer;
}

/** Whoever got no answer presses Send again. The same mail from the same draft then gets the first answer. */
export function sendOnce(caller: Caller, request: SendEmailRequest) {
  const { draftId } = request;
  if (!draftId) return sendUnlessSent(caller, request);
  const sends = sendsOf(caller.backend);
  // A file that was read back from its draft has another date.
  const attachments = request.attachments?.map(({ name, size }) => [name, size]);
  const key = sha256(JSON.stringify([caller.owner, { ...request, attachments, writer: undefined }]));
  const known = sends.get(key);
  if (known) return known;

  const others = underWay(caller.backend);
  const next = () => sendUnlessSent(caller, request);
  const before = others.get(draftId);
  const sending = before ? before.then(next, next) : next();
  sends.set(key, sending);
  others.set(draftId, sending);
  const forget = () => sends.delete(key);
  sending.then(() => setTimeout(forget, REMEMBERED_MS).unref(), forget);
  const finish = () => {
    if (others.get(draftId) === sending) others.delete(draftId);
  };
  sending.then(finish, finish);
  return sending;
}
