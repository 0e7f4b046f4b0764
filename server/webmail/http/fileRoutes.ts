import { Readable } from "node:stream";
import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { answerFile } from "../../core/files";
import { notFound, Refusal } from "../../core/http";
import { imageFormat, imageType } from "../../core/images";
import type { Attachment } from "../../mail";
import { type Caller, toId } from "../caller";
import { findUpload, takeUpload } from "../uploads";
import { filesOf, pictureNamed } from "../views";
import { callerOf } from "./callerOf";

const gone = () => notFound("附件不存在或已被删除");

const contentOf =
  ({ mail }: Caller, { content }: Pick<Attachment, "content">) =>
  async () => ({
    body: Buffer.isBuffer(content)
      ? Buffer.from(content)
      : (Readable.toWeb(Readable.from(mail.files.stream(content))) as ReadableStream),
    length: content.length,
  });

/** What a page shows goes by its bytes, whatever its sender says of it. */
async function picture({ mail }: Caller, { content }: Pick<Attachment, "content">) {
  const bytes = Buffer.isBuffer(content) ? Buffer.from(content) : await mail.files.read(content);
  const format = imageFormat(bytes);
  return format && { bytes, type: imageType(format) };
}

/**
 * The bytes of mails: no other answer carries any. An address in a page cannot name its user in a header, so it does that
 * in its query.
 */
export function fileRoutes(backend: Backend) {
  const routes = new Hono();

  /** By its `attachmentId`. */
  routes.get("/files/:message/:index", async (context) => {
    const caller = callerOf(backend, context);
    const { message, index } = context.req.param();
    const file = filesOf(await caller.mail.messages.read(caller.owner, toId(message)))[Number(index)];
    if (!file) throw gone();
    // A draft's files change under their numbers.
    const tag = `${message}-${index}-${file.content.length}`;
    const type = "application/octet-stream";
    return answerFile(context, { tag, name: file.filename, type }, "download", contentOf(caller, file));
  });

  /** A picture that the text of a message shows. */
  routes.get("/pictures/:message/:name", async (context) => {
    const caller = callerOf(backend, context);
    const { message, name } = context.req.param();
    const part = pictureNamed(await caller.mail.messages.read(caller.owner, toId(message)), name);
    const shown = part && (await picture(caller, part));
    if (!shown) throw gone();
    const { bytes, type } = shown;
    const tag = `${message}-${encodeURIComponent(name)}`;
    return answerFile(context, { tag, name: "", type }, "show", async () => ({
      body: bytes,
      length: bytes.length,
    }));
  });

  routes.get("/uploads/:key", async (context) => {
    const caller = callerOf(backend, context);
    const key = context.req.param("key");
    const content = await findUpload(caller, key);
    if (!content) throw gone();
    const shown = await picture(caller, { content });
    const type = shown?.type ?? "application/octet-stream";
    return answerFile(context, { tag: key, name: "", type }, "show", contentOf(caller, { content }));
  });

  /** The page chooses the key, so that it can name the file while that is still on its way. */
  routes.post("/uploads/:key", async (context) => {
    const caller = callerOf(backend, context);
    const size = Number(context.req.query("size"));
    if (!Number.isInteger(size)) throw new Refusal(400, "请求内容有误：size");
    await takeUpload(caller, context.req.param("key"), context.req.raw.body ?? [], size);
    return context.json({ success: true });
  });

  return routes;
}
