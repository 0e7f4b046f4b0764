import { once } from "node:events";
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { serve } from "@hono/node-server";
import { serveStatic } from "@hono/node-server/serve-static";
import { test as base } from "@playwright/test";
import { Hono } from "hono";

async function buildGallery(outDir: string) {
  const { build } = await import("vite");
  const pages = readdirSync("tests/gallery")
    .filter((file) => file.endsWith(".html"))
    .map((file) => `tests/gallery/${file}`);
  await build({
    logLevel: "warn",
    build: {
      outDir,
      emptyOutDir: true,
      copyPublicDir: false,
      minify: false,
      sourcemap: false,
      // Each page with a start of its own, where the product gathers all that starts in one file.
      rolldownOptions: { input: pages, output: { codeSplitting: true } },
    },
  });
}

/** True for the one process that makes the folder. */
function claim(folder: string) {
  try {
    mkdirSync(folder);
    return true;
  } catch (error) {
    if (existsSync(folder)) return false;
    throw error;
  }
}

/** The first worker that needs the gallery builds it, the others wait. Every run begins with an empty output folder. */
async function builtGallery(outputDir: string) {
  const folder = join(outputDir, "gallery");
  const [built, failure] = [join(folder, "built"), join(folder, "failure.txt")];
  mkdirSync(outputDir, { recursive: true });
  if (claim(folder)) {
    await buildGallery(join(folder, "building")).then(
      () => renameSync(join(folder, "building"), built),
      (error) => writeFileSync(failure, String(error)),
    );
  }
  while (!existsSync(built)) {
    if (existsSync(failure)) throw new Error(`The gallery does not build: ${readFileSync(failure, "utf8")}`);
    await wait(100);
  }
  return built;
}

/** For pages of tests/gallery, which show pieces of the client on their own and belong to no build of it. */
export const test = base.extend<object, { gallery: string }>({
  gallery: [
    // biome-ignore lint/correctness/noEmptyPattern: the first argument must be destructured
    async ({}, use, { project }) => {
      const { fetch } = new Hono().use(serveStatic({ root: await builtGallery(project.outputDir) }));
      const server = serve({ fetch, hostname: "127.0.0.1", port: 0 });
      await once(server, "listening");
      await use(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
      server.close();
    },
    { scope: "worker" },
  ],
  baseURL: async ({ gallery }, use) => use(gallery),
});

export { expect } from "@playwright/test";
