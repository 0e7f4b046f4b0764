/*
 * Publishes a small text file under a package's name, so that the update routes have something to
 * offer.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createAndroidPackages } from "./android-packages";

const androidSchema = z.object({
  /** "13.29.0", or "13.29.0-staging" for testers. */
  version: z.string().regex(/^\d+\.\d+\.\d+(-staging)?$/),
  notes: z.string().default(""),
});

export const updateLevers = (backend: Backend) =>
  new Hono().post("/android-release", async (context) => {
    const { version, notes } = await readBody(context, androidSchema);
    // The version goes into the file name whole, so "13.29.0-staging" is later listed in the
    // staging channel.
    await createAndroidPackages(backend).publish(
      `quorvane-${version}.apk`,
      `stand-in for the package ${version}`,
      notes,
    );
    return context.json({ ok: true });
  });
