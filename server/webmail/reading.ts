import type { MailMessage, MailThread } from "common/webmail";
import { DEMO_DOMAIN, loadSanitizer, MailFailure, textAsHtml } from "../mail";
import { type Caller, toId } from "./caller";
import { API } from "./paths";
import { createLabelNamer, pictureNamed, toBareMessage, toDraftMessage, toMessage } from "./views";

const DEMO_PICTURE = new RegExp(`^https://${DEMO_DOMAIN}/([\\w/-]+\\.\\w+)(\\?.*)?$`);

export async function readThread(caller: Caller, id: number): Promise<MailThread> {
  const { mail, owner } = caller;
  const thread = mail.threads.get(owner, id);
  const labels = createLabelNamer(caller)(thread);
  const failures: unknown[] = [];
  const messages = await Promise.all(
    thread.messages.map(async (message): Promise<MailMessage> => {
      try {
        return message.place === "drafts"
          ? toDraftMessage(message, await mail.drafts.get(owner, message.id), labels)
          : await toMessage(message, await mail.messages.read(owner, message.id), labels);
      } catch (error) {
        // A large mail that is still on a server out of reach must not hide the others of its thread.
        if (!(error instanceof MailFailure) || failures.push(error) === thread.messages.length) throw error;
        const text = `${message.snippet}…\n\n（这封邮件的全文和附件暂时无法取回：${error.message}）`;
        return toBareMessage(message, labels, textAsHtml(text));
      }
    }),
  );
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
