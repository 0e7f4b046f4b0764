/*
 * Plays the server that mail is sent through: it checks the sign-in, turns away recipients of
 * other domains and keeps the mail it accepts in an array. The caller gets that same array, so it
 * grows as mail comes in. `options` are spread last and so replace a handler or setting given
 * here.
 */
import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { SMTPServer, type SMTPServerOptions } from "smtp-server";
import { type Certificate, PASSWORD } from "./startDovecot";

export const DOMAIN = "mail.test";

export type Smtp = Awaited<ReturnType<typeof startSmtp>>;

/** A real SMTP server on loopback. It takes mail for its own domain alone, and keeps it in `received`. */
export async function startSmtp({ cert, key }: Certificate, options: SMTPServerOptions = {}) {
  const received: { from: string; recipients: string[]; raw: Buffer }[] = [];
  const server = new SMTPServer({
    cert,
    key,
    authMethods: ["PLAIN", "XOAUTH2"],
    disableReverseLookup: true,
    closeTimeout: 1,
    onAuth({ username, password, accessToken }, _session, answer) {
      const isRight = password === PASSWORD || accessToken?.endsWith(`token-of-${username}`);
      answer(isRight ? null : new Error("Wrong password"), { user: username });
    },
    onRcptTo: ({ address }, _session, answer) =>
      answer(address.endsWith(`@${DOMAIN}`) ? null : new Error("No such user")),
    async onData(stream, { envelope }, answer) {
      const from = envelope.mailFrom ? envelope.mailFrom.address : "";
      // `buffer` is awaited before the push, and the answer follows it, so a mail that the client
      // sees accepted is already in `received`.
      received.push({
        from,
        recipients: envelope.rcptTo.map(({ address }) => address),
        raw: await buffer(stream),
      });
      answer();
    },
    ...options,
  });
  // A client that distrusts the certificate hangs up, which counts as an error.
  server.on("error", () => {});
  await once(server.listen(0, "127.0.0.1"), "listening");
  return {
    port: (server.server.address() as AddressInfo).port,
    received,
    stop: () => new Promise<void>((done) => server.close(done)),
  };
}
