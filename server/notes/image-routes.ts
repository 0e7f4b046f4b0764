import { Hono } from "hono";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { createFiles, readUpload } from "../core/files";
import { notFound, Refusal, type SignedIn } from "../core/http";
import { imageFormat, imageType } from "../core/images";
import { defineKind } from "../core/kinds";
import { imageViewer, requireSignIn } from "../core/sessions";

interface NoteFile extends Stored {
  stored: string;
  name: string;
  type: string;
}
export const NOTE_FILE = defineKind<NoteFile>("note_file", { files: ({ stored }) => [stored] });

const MEGABYTES = 10;

export function noteImages(backend: Backend) {
  const records = backend.data.collection(NOTE_FILE);
  const files = createFiles(backend);

  return new Hono<SignedIn>()
    .post("/notes/upload", requireSignIn(backend), async (context) => {
      const { name, bytes } = await readUpload(context, "image", MEGABYTES);
      const format = imageFormat(bytes);
      if (!format) throw new Refusal(400, "请选择 PNG、JPEG、GIF、WebP 或 AVIF 图片");
      const stored = await files.keep(context.var.userId, bytes, `.${format}`);
      records.insert(context.var.userId, { stored, name, type: imageType(format) });
      return context.json({ url: `/uploads/${stored}` });
    })
    .get("/notes/images/:name", async (context) => {
      const file = records
        .list(imageViewer(backend, context))
        .find(({ stored }) => stored === context.req.param("name"));
      if (!file) throw notFound("图片不存在或已被删除");
      return files.send(context, file, file.type.startsWith("image/") ? "show" : "download");
    });
}
