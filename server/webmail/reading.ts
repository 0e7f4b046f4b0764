import { cutText } from "common/text";
import type { MailMessage, MailThread } from "common/webmail";
import { DEMO_DOMAIN, loadSanitizer, MailFailure, type Message, type ParsedMail, textAsHtml } from "../mail";
import { type Caller, toId } from "./caller";
import { API } from "./paths";
import { createLabelNamer, pictureNamed, toBareMessage, toDraftMessage, toMessage } from "./views";

const DEMO_PICTURE = new RegExp(`^https://${DEMO_DOMAIN}/([\\w/-]+\\.\\w+)(\\?.*)?$`);

/** Of the newest mails of a thread, in signs: more would fill the memory of the server, and of a browser. */
const SHOWN_WHOLE = 40_000_000;
const BEGINNING = 20_000;

export async function readThread(caller: Caller, id: number, room = SHOWN_WHOLE): Promise<MailThread> {
  const { mail, owner, signal } = caller;
  const thread = mail.threads.get(owner, id);
  const labels = createLabelNamer(caller)(thread);
  const failures: unknown[] = [];

  function withinRoom(message: Message, parsed: ParsedMail): MailMessage {
    const fits = ({ length }: string) => length <= Math.max(room, BEGINNING);
    // To make HTML of a long text takes a second, and gives a longer one.
    const whole = fits(parsed.html || parsed.text) && toMessage(message, parsed, labels);
    if (whole && fits(whole.decodedBody)) {
      room -= whole.decodedBody.length;
      return whole;
    }
    const notice = "（内容太长，这封邮件只显示开头，回复和转发时也只引用这些。）";
    const text = `${notice}\n\n${cutText(parsed.text, BEGINNING)}…`;
    return toMessage(message, { ...parsed, html: "", text }, labels);
  }

  const messages = await mail.messages.inTurn(
    thread.messages.toReversed(),
    async (message, arrival): Promise<MailMessage> => {
      // A page that has given up asks anew.
      signal.throwIfAborted();
      try {
        await arrival;
        return message.place === "drafts"
          ? toDraftMessage(message, await mail.drafts.get(owner, message.id), labels)
          : withinRoom(message, await mail.messages.read(owner, message.id));
      } catch (error) {
        // A large mail that is still on a server out of reach must not hide the others of its thread.
        if (!(error instanceof MailFailure) || failures.push(error) === thread.messages.length) throw error;
        const text = `${message.snippet}…\n\n（这封邮件的全文和附件暂时无法取回：${error.message}）`;
        return toBareMessage(message, labels, textAsHtml(text));
      }
    },
  );
  messages.reverse();
  return {
    latest: messages[thread.messages.findIndex(({ id }) => id === thread.latest.id)] as MailThread["latest"],
    messages,
    labels,
    hasUnread: thread.labelIds.includes("UNREAD"),
    totalReplies: thread.total,
  };
}

interface Shown {
  html: string;
  shouldLoadImages: boolean;
  /** Whose text it is: its pictures come from there. */
  messageId?: string;
}

/** Safe to insert as markup. The colours are the client's matter. */
export async function processContent({ mail, owner }: Caller, { html, shouldLoadImages, messageId }: Shown) {
  const sanitizeMail = await loadSanitizer();
  const id = toId(messageId);
  const message = id && /\bcid:/i.test(html) ? await mail.messages.read(owner, id) : undefined;
  let hasBlockedImages = false;
  const processedHtml = sanitizeMail(html, {
    embeddedPicture(name) {
      const picture = message && pictureNamed(message, name);
      return picture && `${API}/pictures/${id}/${encodeURIComponent(picture.contentId ?? "")}?user=${owner}`;
    },
    remotePicture(address) {
      // The demonstration domain is nowhere but here.
      if (shouldLoadImages) return { address: address.replace(DEMO_PICTURE, `${API}/demo/$1`) };
      hasBlockedImages = true;
      return undefined;
    },
  });
  return { processedHtml, hasBlockedImages };
}
