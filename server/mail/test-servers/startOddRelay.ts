import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { connect, createServer, type TLSSocket } from "node:tls";
import type { Certificate } from "./startDovecot";

/** What a provider's server does otherwise. It may change while the relay runs. */
interface Oddity {
  /** What it says in place of a line of the real server, both without their end. */
  says?(line: string): string;
  /** Its own answer to a command, such as "NO busy"; "" hangs up. The real server gets what is left open. */
  answers?(command: string): string | undefined;
}

/** Hands on whole lines, byte for byte. */
function onLines(socket: TLSSocket, take: (line: string) => void) {
  let rest = "";
  socket.setEncoding("latin1").on("data", (piece: string) => {
    const lines = (rest + piece).split("\r\n");
    rest = lines.pop() ?? "";
    for (const line of lines) take(line);
  });
}

/** A line to an IMAP server of this machine on which single lines and answers are those of a provider. */
export async function startOddRelay(port: number, { cert, key }: Certificate) {
  const sockets = new Set<TLSSocket>();
  const relay = {
    port: 0,
    odd: {} as Oddity,
    /** The lines that are open say nothing more, and nobody hangs up. */
    stall() {
      for (const socket of sockets) socket.pause();
    },
    openLines: () => sockets.size / 2,
    stop: () => {},
  };
  const server = createServer({ cert, key, noDelay: true }, (near) => {
    const far = connect({ port, host: "127.0.0.1", servername: "localhost", ca: cert });
    for (const [one, other] of [
      [near, far],
      [far, near],
    ] as const) {
      sockets.add(one);
      one.on("error", () => {}).on("close", () => sockets.delete(one) && other.destroy());
    }
    onLines(far, (line) => near.write(`${relay.odd.says?.(line) ?? line}\r\n`, "latin1"));
    onLines(near, (line) => {
      const [, tag, command = ""] = /^(\w+) (.*)$/.exec(line) ?? [];
      const answer = relay.odd.answers?.(command);
      if (answer === undefined) far.write(`${line}\r\n`, "latin1");
      else if (answer) near.write(`${tag} ${answer}\r\n`);
      else near.destroy();
    });
  });
  server.on("tlsClientError", () => {});
  await once(server.listen(0, "127.0.0.1"), "listening");
  relay.port = (server.address() as AddressInfo).port;
  relay.stop = () => {
    server.close();
    for (const socket of sockets) socket.destroy();
  };
  return relay;
}
