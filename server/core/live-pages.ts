import { readFile } from "node:fs/promises";
import type { Server } from "node:http";
import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import type { Context, NotFoundHandler } from "hono";
import { hostPageOf, pageNotFound } from "./pages";
import { hostPagePolicy } from "./safety-headers";

/** The client straight from its sources, with live reload over the same port. */
export async function livePages(server: Server): Promise<{ pages: NotFoundHandler; close(): Promise<void> }> {
  const { createServer } = await import("vite");
  const vite = await createServer({
    appType: "custom",
    server: {
      middlewareMode: true,
      hmr: { server },
      // Of the whole repository it would also give out the data folder.
      fs: { allow: ["src", "common", "ferrow", "node_modules"] },
    },
  });

  return {
    close: () => vite.close(),
    async pages(context: Context<{ Bindings: HttpBindings }>) {
      const { path, url } = context.req;
      const hostPage = hostPageOf(path);
      if (hostPage) {
        const page = await vite.transformIndexHtml(url, await readFile(hostPage, "utf8"));
        // The live reload waits for a restarted server in a worker that it makes itself.
        const policy = `${hostPagePolicy(page)}; worker-src 'self' blob:`;
        return context.html(page, 200, { "Cache-Control": "no-store", "Content-Security-Policy": policy });
      }
      const { incoming, outgoing } = context.env;
      const answered = await new Promise<boolean>((resolve, reject) => {
        outgoing.once("close", () => resolve(true));
        vite.middlewares(incoming, outgoing, (error: unknown) => (error ? reject(error) : resolve(false)));
      });
      return answered ? RESPONSE_ALREADY_SENT : pageNotFound(context);
    },
  };
}
