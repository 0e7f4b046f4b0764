/*
 * Tells clients which package is newest and hands out the file. Both routes of `android` ask
 * `newest` and only point to the package by its `url`; that address is answered by
 * `androidDownloads`, which looks the name up again with `find`. A package withdrawn in between
 * therefore ends in a 404.
 */
import { createReadStream } from "node:fs";
import { Readable } from "node:stream";
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import { notFound, type SignedIn } from "../core/http";
import { createAndroidPackages } from "./android-packages";

/** What the installed app asks, and the link for a first installation. */
export function android(backend: Backend) {
  // Made once for these routes, so a hash worked out for one request serves the later ones.
  const packages = createAndroidPackages(backend);
  return new Hono<SignedIn>()
    .get("/android/update", async (context) => {
      // A channel that no package belongs to is no error: the answer is `available: false`.
      const release = await packages.newest(context.req.query("channel") ?? "stable");
      return context.json({ available: release !== undefined, release: release ?? null });
    })
    .get("/android/download", async (context) => {
      const release = await packages.newest("stable");
      // People open this address themselves, so the answer is a sentence.
      return release ? context.redirect(release.url) : context.text("目前还没有发布 Android 安装包。", 404);
    });
}

/** The packages themselves, outside the API. */
export function androidDownloads(backend: Backend) {
  const packages = createAndroidPackages(backend);
  return new Hono().get("/download/:name", async (context) => {
    const found = await packages.find(context.req.param("name"));
    if (!found) throw notFound("安装包不存在或已下架");
    // The file is streamed, so its length has to come from `find`.
    return context.body(Readable.toWeb(createReadStream(found.path)) as ReadableStream, 200, {
      "Content-Type": "application/vnd.android.package-archive",
      "Content-Length": String(found.size),
      "Content-Disposition": "attachment",
      "Cache-Control": "no-cache",
    });
  });
}
