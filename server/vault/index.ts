import { Hono } from "hono";
import type { SignedIn } from "../core/http";
import type { Room } from "../core/rooms";
import { vaultStatus } from "./vaultStatus";

const passwords = () =>
  new Hono<SignedIn>().get("/passwords/status", async (context) =>
    // A page's GET to its own origin has no Origin, and a proxy may rewrite the host: then only Referer tells.
    context.json(
      await vaultStatus([context.req.url, context.req.header("Origin"), context.req.header("Referer")]),
    ),
  );

export const vaultRoom: Room = { signedIn: [passwords] };
