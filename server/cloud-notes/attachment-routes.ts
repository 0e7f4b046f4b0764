/*
 * Lists, takes in, sends and removes the files attached to cloud notes. The record of an
 * attachment sits in a collection and its bytes in the file store, tied together by `stored`.
 * Listing and upload look up the note first or before storing, while download and removal go by
 * the attachment's own id, within the records of the signed-in user.
 */
import type { CloudNoteAttachment } from "common/cloud-notes";
import { Hono } from "hono";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import { createFiles, readUpload, type Upload } from "../core/files";
import { idParam, notFound, Refusal, type SignedIn } from "../core/http";
import { defineKind } from "../core/kinds";
import { createCloudNotes } from "./notes";

interface StoredAttachment extends Stored {
  note_id: number;
  name: string;
  type: string;
  size: number;
  stored: string;
}
/**
 * Tells the kind which stored file belongs to a record.
 */
const ATTACHMENT = defineKind<StoredAttachment>("cloud_note_attachment", { files: ({ stored }) => [stored] });

const LARGEST_MB = 50;
const UNKNOWN = "application/octet-stream";
const TAKEN_TYPES = /^(image|audio|video|text)\/|^application\/(pdf|zip|json)$/;
const TEXT_ENDINGS = /\.(txt|md|markdown|csv|log)$/i;
const OTHER_ENDINGS = /\.(pdf|docx?|xlsx?|pptx?|od[tsp]|rtf|zip|webm|m4a|mp3|wav|heic)$/i;

/** Devices know no type for some files, so the ending counts too. */
function typeOf({ name, type }: Upload) {
  // The ending outranks the type sent: a `.csv` sent as `application/vnd.ms-excel` becomes
  // `text/plain`, while a `.md` sent as `text/markdown` keeps its type.
  if (TEXT_ENDINGS.test(name)) return type.startsWith("text/") ? type : "text/plain";
  // A `.docx` passes by its ending whatever its type. That type is stored as sent, and `show`
  // gives `application/octet-stream` out as null.
  if (TAKEN_TYPES.test(type) || OTHER_ENDINGS.test(name)) return type;
  throw new Refusal(400, "不支持这种文件，请上传 PDF、Office、图片、音频、文本或 ZIP");
}

/**
 * Leaves out `stored`, so the name a file is kept under does not reach the client.
 */
const show = ({ id, name, type, size }: StoredAttachment): CloudNoteAttachment => ({
  id,
  original_name: name,
  mime_type: type === UNKNOWN ? null : type,
  size,
});

export function cloudNoteAttachments(backend: Backend) {
  const attachments = backend.data.collection(ATTACHMENT);
  const notes = createCloudNotes(backend);
  const files = createFiles(backend);

  function find(user: number, id: number) {
    const attachment = attachments.get(user, id);
    if (!attachment) throw notFound("附件不存在或已被删除");
    return attachment;
  }

  return new Hono<SignedIn>()
    .get("/cloud-notes/:id/attachments", (context) => {
      const user = context.var.userId;
      const { id } = notes.find(user, idParam(context));
      const own = attachments.list(user).filter(({ note_id }) => note_id === id);
      // `filter` has made a new array, so reversing it in place does not disturb the collection's
      // list.
      return context.json(own.reverse().map(show));
    })
    .post("/cloud-notes/:id/attachments", async (context) => {
      const user = context.var.userId;
      const upload = await readUpload(context, "file", LARGEST_MB);
      const note_id = notes.find(user, idParam(context)).id;
      // `typeOf` throws for a kind of file that is not taken, so it has to run before the bytes
      // are kept.
      const fields = { note_id, name: upload.name, type: typeOf(upload), size: upload.bytes.length };
      // Bytes first, record second: if keeping them fails, no record points to a file that is not
      // there.
      const stored = await files.keep(user, upload.bytes);
      return context.json(show(attachments.insert(user, { ...fields, stored })));
    })
    .get("/cloud-notes/attachments/:id/download", (context) =>
      files.send(context, find(context.var.userId, idParam(context)), "download"),
    )
    .delete("/cloud-notes/attachments/:id", async (context) => {
      const { id, stored } = find(context.var.userId, idParam(context));
      // The other way round from the upload, so that no record is left naming a file already
      // removed.
      attachments.remove(context.var.userId, id);
      await files.remove(stored);
      return context.json({});
    });
}
