/*
 * Prints one message or a whole thread from what the query cache holds or can fetch. Each body is
 * processed for the current theme, sanitized again for the shared page, joined into one document
 * and handed to a frame that opens the print dialog. A failure on the way there ends in a toast,
 * and no dialog opens.
 */
import { useQueryClient } from "@tanstack/react-query";
import type { MailMessage, MailThread } from "common/webmail";
import DOMPurify from "dompurify";
import { toast } from "sonner";
import { emailContentQueryOptions, shouldLoadImages } from "../../../core/data/thread";
import { useRpc } from "../../../core/rpc";
import { currentTheme } from "../../../core/theme";
import { printDocument } from "./printDocument";
import { printInFrame } from "./printInFrame";

/** All messages share one document, so none brings a style sheet or takes the look of the document's own parts. */
const printBodyCleaner = (html: string) =>
  DOMPurify.sanitize(html, { FORBID_TAGS: ["style", "header"], FORBID_ATTR: ["class"] });

export function usePrint() {
  const [rpc, queryClient] = [useRpc(), useQueryClient()];

  /** As the reader shows it: a print fetches no picture that is held back there. */
  async function bodyOf({ id, decodedBody, sender }: MailMessage) {
    // An empty body makes printDocument write its placeholder, and nothing is fetched.
    if (!decodedBody) return "";
    const body = { messageId: id, html: decodedBody, theme: currentTheme().resolvedTheme };
    const optionsFor = (shouldLoadImages: boolean) => emailContentQueryOptions({ ...body, shouldLoadImages });
    // An active query has a mounted observer: this message is on screen with its pictures right
    // now, even if the settings alone would hold them back.
    const isShownWithImages = queryClient
      .getQueryCache()
      .find({ queryKey: optionsFor(true).queryKey, type: "active" });
    // Read from the cache only; settings that are not loaded yet arrive as undefined.
    const isAllowed = shouldLoadImages(
      queryClient.getQueryData(rpc.settings.get.queryKey())?.settings,
      sender.email,
    );
    // Uses the cached content while it is fresh, else fetches it, and rejects if that fails.
    const { html } = await queryClient.fetchQuery(optionsFor(isAllowed || isShownWithImages !== undefined));
    return printBodyCleaner(html);
  }

  async function print(kind: "Email" | "Thread", subject: string, messages: MailMessage[]) {
    try {
      // Bodies load side by side but keep the order of the messages. One that fails stops the
      // whole print, so no thread is printed with a gap.
      const printed = await Promise.all(
        messages.map(async (message) => ({ message, body: await bodyOf(message) })),
      );
      printInFrame(printDocument(`Print ${kind} - ${subject || "No Subject"}`, printed));
    } catch (error) {
      console.error(`Error printing ${kind.toLowerCase()}:`, error);
      toast.error(`Failed to print ${kind.toLowerCase()}. Please try again.`);
    }
  }

  return {
    printMessage: (message: MailMessage) => print("Email", message.subject, [message]),
    printThread: ({ latest, messages }: MailThread) => print("Thread", latest.subject, messages),
  };
}
