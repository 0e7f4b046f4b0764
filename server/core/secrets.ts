import { createCipheriv, createDecipheriv, createHmac, hkdfSync, randomBytes } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Backend } from "./backend";

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Never in the database, so that a copy of the records alone opens nothing. */
function rootKey(folder: string): string {
  if (process.env.SECRET_KEY) return process.env.SECRET_KEY;
  const file = join(folder, "secret.key");
  // A full disk can leave the file empty, and an empty key is one that everybody knows.
  const stored = existsSync(file) && readFileSync(file, "utf8").trim();
  if (stored) return stored;
  const made = randomBytes(32).toString("hex");
  writeFileSync(file, made, { mode: 0o600, flush: true });
  return made;
}

/** Seals what the server must read again, such as a provider's key, and signs what must not change unseen. */
export function createSecrets({ folder }: Backend) {
  let root: string | undefined;
  function keyFor(use: "seal" | "sign") {
    root ??= rootKey(folder);
    return Buffer.from(hkdfSync("sha256", root, "", use, 32));
  }

  return {
    seal(text: string): string {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv("aes-256-gcm", keyFor("seal"), nonce);
      const body = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), body]).toString("base64");
    },
    /** Undefined for what was sealed with another key or has been changed: it must then be typed again. */
    unseal(sealed: string): string | undefined {
      const bytes = Buffer.from(sealed, "base64");
      try {
        const decipher = createDecipheriv("aes-256-gcm", keyFor("seal"), bytes.subarray(0, NONCE_BYTES), {
          authTagLength: TAG_BYTES,
        });
        decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
        return Buffer.concat([
          decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES)),
          decipher.final(),
        ]).toString();
      } catch {
        return undefined;
      }
    },
    sign: (text: string) => createHmac("sha256", keyFor("sign")).update(text).digest("hex"),
  };
}
