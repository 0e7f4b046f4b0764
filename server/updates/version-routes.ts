import { RELEASE_NOTES, type ServerVersion } from "common/release-notes";
import { Hono } from "hono";
import packageJson from "../../package.json" with { type: "json" };
import type { SignedIn } from "../core/http";

/** Clients that run an older version offer their users this one. */
export const version = () =>
  new Hono<SignedIn>().get("/version", (context) =>
    context.json({
      version: packageJson.version,
      notes: RELEASE_NOTES[0]?.notes.join("\n") ?? "",
    } satisfies ServerVersion),
  );
