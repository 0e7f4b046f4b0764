import { oneLine } from "../../mail";
import { asParagraphs } from "../writing";

/** A plus is a plus here, and a broken escape stays as it is. */
function decode(text: string) {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

/** The draft that a "mailto:" link asks for. */
export function parseMailto(link: string) {
  const [, path, query = ""] = /^mailto:([^?]*)(?:\?(.*))?$/is.exec(link) ?? [];
  if (path === undefined) return undefined;
  const fields = [`to=${path}`, ...query.split("&")].map((field) => /^(\w+)=(.+)$/s.exec(field) ?? []);
  const values = (name: string) =>
    fields.flatMap(([, key, value = ""]) => (key?.toLowerCase() === name ? decode(value) : []));
  const addresses = (name: string) => oneLine(values(name).join(", "));
  return {
    to: addresses("to"),
    cc: addresses("cc"),
    bcc: addresses("bcc"),
    subject: oneLine(values("subject")[0]),
    html: asParagraphs(values("body")[0] ?? ""),
  };
}
