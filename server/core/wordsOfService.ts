import { cutText, onOneLine } from "common/text";

const LENGTH = 300;
/** So much of a secret gives it away. A service that cuts its answer off may repeat no more of it. */
const TELLING = 8;

/**
 * What an outside service has answered, fit to be shown and logged. Some repeat the command that they refuse, with the
 * secret as it is, in quotes or in Base64: where more than the bare secret may follow, the answer ends.
 */
export function wordsOfService(answer: string, secrets: (string | undefined)[]): string {
  const forms = secrets.flatMap((secret) =>
    secret ? [secret, secret.replace(/["\\]/g, "\\$&"), encodeURIComponent(secret)] : [],
  );
  const beginnings = forms.map((form) => form.slice(0, TELLING));
  const bare = forms.reduce((text, form) => text.replaceAll(form, "…"), answer);
  const words = cutText(onOneLine(bare.replace(/\p{C}/gu, " ")), LENGTH);

  // Base64 may have lost its beginning, or stick to a word.
  const encoded = [...words.matchAll(/[\w+/-]{4,}/g)].filter(([run]) =>
    [0, 1, 2, 3].some((start) => {
      const decoded = Buffer.from(run.slice(start), "base64").toString();
      return beginnings.some((beginning) => decoded.includes(beginning));
    }),
  );
  const ends = [...encoded.map(({ index }) => index), ...beginnings.map((text) => words.indexOf(text))];
  const end = Math.min(...ends.filter((index) => index >= 0));
  return end < words.length ? `${words.slice(0, end)}…` : words;
}
