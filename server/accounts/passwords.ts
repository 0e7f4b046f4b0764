import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from "node:crypto";
import { EVERYONE } from "../core/data";
import { createJobs } from "../core/jobs";

const COST: ScryptOptions = { N: 2 ** 15, r: 8, p: 1, maxmem: 64 * 2 ** 20 };

const derive = (password: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) => {
    scrypt(password.normalize("NFC"), salt, 32, COST, (error, key) => (error ? reject(error) : resolve(key)));
  });

// Each hash fills one of the platform's four threads, and files and packed answers need one, too.
const signIns = createJobs<symbol>({ atOnce: 2 });
/** Apart, since strangers may send any number: whoever has an account does not wait for them. */
export const registrations = createJobs<symbol>({ atOnce: 1 });

const deriveInTurn = (queue: typeof signIns, password: string, salt: Buffer) =>
  new Promise<Buffer>((resolve, reject) =>
    queue.start(Symbol(), EVERYONE, () => derive(password, salt).then(resolve, reject)),
  );

/** Salt and hash, as kept in the account. */
export async function hashPassword(password: string, queue = signIns): Promise<string> {
  const salt = randomBytes(16);
  const hash = await deriveInTurn(queue, password, salt);
  return `${salt.toString("base64url")}.${hash.toString("base64url")}`;
}

export async function passwordMatches(password: string, kept: string): Promise<boolean> {
  const [salt = "", hash = ""] = kept.split(".").map((part) => Buffer.from(part, "base64url"));
  return timingSafeEqual(await deriveInTurn(signIns, password, Buffer.from(salt)), Buffer.from(hash));
}
