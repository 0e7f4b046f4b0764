import { FLOMO_ARCHIVE_MEGABYTES } from "common/notes";
import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { readUploadForm } from "../../core/files";
import { Refusal, type SignedIn } from "../../core/http";
import { importNotes } from "./importNotes";

export function noteImport(backend: Backend) {
  // Two imports of one user at once would both take the same notes for new, and each preview unpacks a whole archive.
  const importing = new Set<number>();

  return new Hono<SignedIn>().post("/notes/import/flomo", async (context) => {
    const user = context.var.userId;
    const { upload, texts } = await readUploadForm(context, "archive", FLOMO_ARCHIVE_MEGABYTES);
    const isPreview = texts.get("preview") !== "false";
    if (importing.has(user)) throw new Refusal(409, "上一次导入还在进行，请稍后再试");
    importing.add(user);
    try {
      return context.json(await importNotes(backend, user, upload.bytes, { isPreview }));
    } finally {
      importing.delete(user);
    }
  });
}
