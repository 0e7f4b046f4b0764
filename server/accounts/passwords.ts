import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { createTurns } from "./createTurns";

const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 };

const derive = (password: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) => {
    scrypt(password.normalize("NFC"), salt, 32, COST, (error, key) => (error ? reject(error) : resolve(key)));
  });

// Each hash fills one of the platform's four threads, and files and packed answers need one, too.
const signIn = createTurns(2);
/** Apart, since strangers may send any number: whoever has an account does not wait for them. */
export const registration = createTurns(1);

/** Salt and hash, as kept in the account. */
export async function hashPassword(password: string, inTurn = signIn): Promise<string> {
  const salt = randomBytes(16);
  const hash = await inTurn(() => derive(password, salt));
  return `${salt.toString("base64url")}.${hash.toString("base64url")}`;
}

export async function passwordMatches(password: string, kept: string): Promise<boolean> {
  const [salt = "", hash = ""] = kept.split(".").map((part) => Buffer.from(part, "base64url"));
  return timingSafeEqual(await signIn(() => derive(password, Buffer.from(salt))), Buffer.from(hash));
}
