import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test as base } from "@playwright/test";
import { build, preview } from "vite";

const PAGES = readdirSync("tests/gallery")
  .filter((file) => file.endsWith(".html"))
  .map((file) => `tests/gallery/${file}`);

/** For pages of tests/gallery, which show pieces of the client on their own and belong to no build of it. */
export const test = base.extend<object, { gallery: string }>({
  gallery: [
    // biome-ignore lint/correctness/noEmptyPattern: the first argument must be destructured
    async ({}, use) => {
      const outDir = mkdtempSync(join(tmpdir(), "quorvane-gallery-"));
      await build({
        logLevel: "warn",
        build: {
          outDir,
          emptyOutDir: true,
          copyPublicDir: false,
          minify: false,
          sourcemap: false,
          // Each page with a start of its own, where the product gathers all that starts in one file.
          rolldownOptions: { input: PAGES, output: { codeSplitting: true } },
        },
      });
      const server = await preview({ build: { outDir }, preview: { host: "127.0.0.1", port: 0 } });
      await use(server.resolvedUrls?.local[0] ?? "");
      await server.close();
      rmSync(outDir, { recursive: true, force: true });
    },
    { scope: "worker" },
  ],
  baseURL: async ({ gallery }, use) => use(gallery),
});

export { expect } from "@playwright/test";
