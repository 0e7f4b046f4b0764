import { Hono } from "hono";
import { z } from "zod";
import { readBody } from "../core/http";
import { portsOfTestHosts } from "../core/outbound";
import type { Room } from "../core/rooms";
import { providerProfiles, rewriting } from "./routes";

export { ContentRefused, ModelFailure, ShortOfRoom, TooMuchToRead } from "./failures";
export { createGateway, type Provider } from "./gateway";
export type * from "./model";
export { askJson, askText, quoteForeign } from "./questions";

export const modelsRoom: Room = {
  signedIn: [rewriting],
  administrators: [providerProfiles],
  // A profile takes only public https addresses, and a provider double listens on this machine.
  levers: () =>
    new Hono().post("/outside-host", async (context) => {
      const { host, port } = await readBody(context, z.object({ host: z.string(), port: z.int() }));
      portsOfTestHosts.set(host, port);
      return context.json({ ok: true });
    }),
  reset: () => portsOfTestHosts.clear(),
};
