import { once } from "node:events";
import { type AddressInfo, connect, createServer, type Socket } from "node:net";

/** Every piece comes so much later, however many are under way. */
function pipeLate(from: Socket, to: Socket, delay: number) {
  from.on("data", (piece) => setTimeout(() => to.write(piece), delay));
  from.on("end", () => setTimeout(() => to.end(), delay));
}

/** A line to a port of this machine that can be cut, also under open connections. It takes `roundTrip` milliseconds. */
export async function startRelay(port: number, roundTrip = 0) {
  const sockets = new Set<Socket>();
  let isCut = false;
  const server = createServer({ noDelay: true }, (near) => {
    if (isCut) return near.destroy();
    const far = connect({ port, host: "127.0.0.1", noDelay: true });
    for (const [from, to] of [
      [near, far],
      [far, near],
    ] as const) {
      sockets.add(from);
      from.on("error", () => {});
      if (roundTrip) pipeLate(from, to, roundTrip / 2);
      else from.pipe(to);
      from.on("close", () => sockets.delete(from) && to.destroy());
    }
  });
  await once(server.listen(0, "127.0.0.1"), "listening");

  function setCut(wanted: boolean) {
    isCut = wanted;
    if (isCut) for (const socket of sockets) socket.destroy();
  }
  return {
    port: (server.address() as AddressInfo).port,
    setCut,
    stop() {
      setCut(true);
      server.close();
    },
  };
}
