import { parseUrl } from "common/parseUrl";
import type { MailMessageRow } from "common/webmail";
import { rpcClient } from "../../core/rpc";

type ListHeaders = Pick<MailMessageRow, "listUnsubscribe" | "listUnsubscribePost">;

type Method =
  | { type: "get"; url: string }
  | { type: "post"; url: string; body: string }
  | { type: "email"; emailAddress: string; subject: string };

function byMail(address: URL): Method | undefined {
  // A "+" in a mailto address is itself, and no blank.
  const fields = new URLSearchParams(
    `to=${address.pathname}&${address.search.slice(1)}`.replaceAll("+", "%2B"),
  );
  const [emailAddress = ""] = fields.get("to")?.split(",") ?? [];
  const subject = [...fields].find(([name]) => name.toLowerCase() === "subject")?.[1] ?? "";
  return emailAddress.includes("@") ? { type: "email", emailAddress, subject } : undefined;
}

/** One click where the list offers it; else the first way that it names, which is the one it prefers. */
export function parseListUnsubscribe({
  listUnsubscribe = "",
  listUnsubscribePost,
}: ListHeaders): Method | undefined {
  const written = listUnsubscribe.match(/(?<=<)[^<>]*(?=>)/g) ?? listUnsubscribe.split(",");
  const methods = written.map((text): Method | undefined => {
    const unfolded = text.replace(/\s*\n\s*/g, "").trim();
    const address = parseUrl(unfolded);
    if (address?.protocol === "mailto:") return byMail(address);
    if (!address || !/^https?:$/.test(address.protocol)) return undefined;
    const body = listUnsubscribePost?.trim();
    return body ? { type: "post", url: address.href, body } : { type: "get", url: address.href };
  });
  return methods.find((method) => method?.type === "post") ?? methods.find(Boolean);
}

/** True once the list was told. False where its page was opened, and the rest is up to the user. */
export async function unsubscribeFromList(message: ListHeaders) {
  const method = parseListUnsubscribe(message);
  if (!method) throw new Error("The mail names no way to unsubscribe");
  if (method.type === "get") {
    window.open(method.url, "_blank", "noopener,noreferrer");
    return false;
  }
  if (method.type === "post") {
    await fetch(method.url, {
      method: "POST",
      mode: "no-cors",
      credentials: "omit",
      headers: { "Content-Type": "application/x-www-form-urlencoded" },
      body: method.body,
      signal: AbortSignal.timeout(10_000),
    });
    return true;
  }
  await rpcClient.mail.send.mutate({
    to: [{ email: method.emailAddress, name: method.emailAddress }],
    subject: method.subject.trim() ? method.subject : "Unsubscribe Request",
    message: "Ferrow sent this email to unsubscribe from this mailing list.",
  });
  return true;
}
