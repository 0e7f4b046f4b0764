import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import type { Context, NotFoundHandler } from "hono";
import { getMimeType } from "hono/utils/mime";
import { hostPagePolicy } from "./safety-headers";

/** Addresses that show a host page. Anything else that is no file is missing. */
const HOST_PAGES: Record<string, string> = { "/": "index.html", "/login": "index.html" };

/** The mail client has routes of its own; what has an ending is a file. */
const MAIL_CLIENT_PAGE = /^\/ferrow(\/(?!api\/|assets\/)[^.]*)?$/;

export const hostPageOf = (path: string) =>
  MAIL_CLIENT_PAGE.test(path) ? "ferrow/index.html" : HOST_PAGES[path];

const MISSING = `<!doctype html>
<html lang="zh-CN">
  <meta charset="utf-8" />
  <meta name="viewport" content="width=device-width" />
  <meta name="color-scheme" content="light dark" />
  <title>页面不存在</title>
  <p style="font: 15px/1.6 system-ui; margin: 20vh 24px; text-align: center">页面不存在，<a href="/">返回首页</a></p>
</html>
`;

export const pageNotFound = (context: Context) => context.html(MISSING, 404, { "Cache-Control": "no-store" });

interface Asset {
  changed: number;
  body: Buffer<ArrayBuffer>;
  encoded: Map<string, Promise<Buffer<ArrayBuffer>>>;
}

const encoders = {
  br: (body: Buffer) =>
    promisify(brotliCompress)(body, {
      // Quality 9 takes seven times as long, while a first visit waits, to save one byte in 300.
      params: { [constants.BROTLI_PARAM_QUALITY]: 7, [constants.BROTLI_PARAM_SIZE_HINT]: body.length },
    }),
  gzip: (body: Buffer) => promisify(gzip)(body),
};
const COMPRESSIBLE = /^text\/|javascript|json|xml|svg|wasm/;

/** The built client. Every file is read and compressed once, until a new build replaces it. */
export function builtPages(folder: string): NotFoundHandler {
  const assets = new Map<string, Asset>();

  async function load(file: string): Promise<Asset | undefined> {
    const found = await stat(file).catch(() => undefined);
    if (!found?.isFile()) return undefined;
    let asset = assets.get(file);
    if (asset?.changed !== found.mtimeMs) {
      const body = await readFile(file);
      // Still being written or copied: browsers would keep the nothing that is there.
      if (body.length === 0) return undefined;
      asset = { changed: found.mtimeMs, body, encoded: new Map() };
      // The build packs its files more tightly than there is time for here.
      const packed = await readFile(`${file}.br`).catch(() => undefined);
      if (packed?.length) asset.encoded.set("br", Promise.resolve(packed));
      assets.set(file, asset);
    }
    return asset;
  }

  return async (context) => {
    const { method, path } = context.req;
    if (!["GET", "HEAD"].includes(method)) return pageNotFound(context);
    const hostPage = hostPageOf(path);
    // A missing script or style must not answer with a page: the client could not tell an old build.
    const name = hostPage ?? decodePath(path);
    const asset = name && (await load(join(folder, name)));
    if (!asset) {
      return hostPage ? context.text("客户端尚未构建，请先运行 npm run build", 503) : pageNotFound(context);
    }

    const type = getMimeType(name) ?? "application/octet-stream";
    const headers = new Headers({ "Content-Type": type });
    if (hostPage) {
      headers.set("Cache-Control", "no-store");
      headers.set("Content-Security-Policy", hostPagePolicy(asset.body.toString()));
    } else if (/^(\/ferrow)?\/assets\//.test(path)) {
      headers.set("Cache-Control", "public, max-age=31536000, immutable");
    } else {
      // The page waits for the scripts that it names with a version: an old copy serves while a new one is fetched.
      const caching = context.req.query("v") ? "max-age=0, stale-while-revalidate=31536000" : "no-cache";
      const tag = `W/"${asset.changed.toString(36)}"`;
      headers.set("Cache-Control", caching);
      headers.set("ETag", tag);
      if (context.req.header("If-None-Match") === tag) return new Response(null, { status: 304, headers });
    }

    let body = asset.body;
    if (COMPRESSIBLE.test(type)) {
      headers.set("Vary", "Accept-Encoding");
      const accepted = context.req.header("Accept-Encoding") ?? "";
      const encoding = (["br", "gzip"] as const).find((name) => accepted.includes(name));
      if (encoding && (body.length > 1024 || asset.encoded.has(encoding))) {
        const encoded = asset.encoded.get(encoding) ?? encoders[encoding](body);
        asset.encoded.set(encoding, encoded);
        body = await encoded;
        headers.set("Content-Encoding", encoding);
      }
    }
    return new Response(body, { headers });
  };
}

/** Undefined for whatever could leave the folder. */
function decodePath(path: string): string | undefined {
  try {
    const name = decodeURIComponent(path);
    return /(^|[/\\])\.|[\\\0]/.test(name) ? undefined : name;
  } catch {
    return undefined;
  }
}
