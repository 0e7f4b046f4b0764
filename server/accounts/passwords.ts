import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";

const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 };

const derive = (password: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) => {
    scrypt(password.normalize("NFC"), salt, 32, COST, (error, key) => (error ? reject(error) : resolve(key)));
  });

/** Salt and hash, as kept in the account. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return `${salt.toString("base64url")}.${(await derive(password, salt)).toString("base64url")}`;
}

export async function passwordMatches(password: string, kept: string): Promise<boolean> {
  const [salt = "", hash = ""] = kept.split(".").map((part) => Buffer.from(part, "base64url"));
  return timingSafeEqual(await derive(password, Buffer.from(salt)), Buffer.from(hash));
}
