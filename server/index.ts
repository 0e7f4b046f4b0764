import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { setFlagsFromString } from "node:v8";
import { getRequestListener } from "@hono/node-server";
import { createApp, ROOMS } from "./app";
import { cutPipelined } from "./core/cutPipelined";
import { openData } from "./core/data";
import { BadFolder } from "./core/databases";
import { livePages } from "./core/live-pages";
import { refuseLoneWrites } from "./core/lone-writes";
import { builtPages } from "./core/pages";
import { startRooms } from "./core/rooms";
import { BadPublicUrl } from "./core/strangers";
import { createLevers, movableClock } from "./levers";

const port = Number(process.env.PORT || 3001);
const host = process.env.HOST || "127.0.0.1";
const folder = process.env.DATA_DIR || "data";

// The engine places what usually lives long among the old objects at once. It sometimes guesses so of mails that are
// being read: each then keeps the next in memory, over 100 MB of them in a mailbox's first fill.
setFlagsFromString("--no-allocation-site-pretenuring");

// Rented servers and containers are in UTC, and their users are not. An empty TZ means UTC, too.
const { TZ } = process.env;
if (TZ === "" || (TZ === undefined && Intl.DateTimeFormat().resolvedOptions().timeZone === "UTC")) {
  process.env.TZ = "Asia/Shanghai";
  console.log(
    "The machine is in UTC, so the server keeps the hours of Asia/Shanghai: name another zone in TZ.",
  );
}

const server = createServer();
// Else a thousand short lines of each unfinished request would stay in memory. What goes beyond is left out or, by newer
// versions of Node, refused.
server.maxHeadersCount = 100;

async function start() {
  // The port comes first: when this is a second start by mistake, its address is what helps.
  server.listen(port, host);
  await once(server, "listening");

  const data = openData(folder);
  const clock = movableClock();
  const isTest = process.env.TEST_LEVERS === "1";
  // It costs time, which the benchmark is not to measure.
  if (isTest && !process.env.BENCHMARK) refuseLoneWrites();
  const backend = { data, folder, clock, rooms: ROOMS };
  const live = process.argv.includes("--dev") ? await livePages(server) : undefined;
  const app = createApp(backend, {
    pages: live?.pages ?? builtPages(process.env.CLIENT_DIR || "dist"),
    publicUrl: process.env.PUBLIC_URL,
    levers: isTest ? createLevers(backend, clock) : undefined,
  });
  const stopRooms = startRooms(backend);

  async function stop() {
    const closed = once(server, "close");
    server.close();
    // Streams stay open for as long as their page does.
    setTimeout(() => server.closeAllConnections(), 2000).unref();
    await live?.close();
    await stopRooms();
    await closed;
    data.close();
    process.exit();
  }
  process.once("SIGINT", stop);
  process.once("SIGTERM", stop);
  return getRequestListener(app.fetch);
}

const started = start();
server.on("request", async (incoming, outgoing) => {
  if (!(await cutPipelined(incoming, outgoing))) (await started)(incoming, outgoing);
});

try {
  await started;
  const { address, family, port } = server.address() as AddressInfo;
  console.log(`Ready: http://${family === "IPv6" ? `[${address}]` : address}:${port}`);
} catch (error) {
  const { code, syscall } = error as NodeJS.ErrnoException;
  const taken = code === "EADDRINUSE";
  // On Windows changing ranges of ports, elsewhere those below 1024.
  const reserved = code === "EACCES" && syscall === "listen";
  // What the system refuses says itself what and where.
  const isWorded = syscall || error instanceof BadFolder || error instanceof BadPublicUrl;
  if (taken) console.error(`Port ${port} is in use: stop what uses it, or name another one in PORT.`);
  else if (reserved) console.error(`The system allows no server on port ${port}: name another one in PORT.`);
  else console.error(isWorded ? (error as Error).message : error);
  process.exit(1);
}
