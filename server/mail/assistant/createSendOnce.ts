import { Refusal } from "../../core/http";
import { sha256 } from "../../core/sessions";

const REMEMBERED_MS = 3600_000;

interface Sending<Answer> {
  text: string;
  answer: Promise<Answer>;
}

/**
 * Whoever got no answer sends again, under the same key. The same mail then gets the first answer. One that was changed
 * since does not go beside the first unless the user says so once more, under another key.
 */
export function createSendOnce<Mail extends object, Answer>(
  send: (owner: number, mail: Mail) => Promise<Answer>,
) {
  const sendings = new Map<string, Sending<Answer>>();

  return function sendOnce(owner: number, mail: Mail, key: string | undefined): Promise<Answer> {
    if (!key) return send(owner, mail);
    const name = `${owner}:${key}`;
    const text = sha256(JSON.stringify(mail));
    const former = sendings.get(name);
    if (former?.text === text) return former.answer;

    const begin = () => send(owner, mail);
    function refuse(): never {
      if (former) sendings.set(name, former);
      throw new Refusal(409, "这封邮件刚才已经发出；要把现在的内容另发一封，请再次点“发送”");
    }
    const sending = { text, answer: former ? former.answer.then(refuse, begin) : begin() };
    sendings.set(name, sending);
    const forget = () => {
      if (sendings.get(name) === sending) sendings.delete(name);
    };
    sending.answer.then(() => setTimeout(forget, REMEMBERED_MS).unref(), forget);
    return sending.answer;
  };
}
