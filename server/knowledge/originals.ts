import { parse } from "node:path";
import type { Backend } from "../core/backend";
import { createFiles, type Upload } from "../core/files";
import { notFound, Refusal } from "../core/http";
import { writeOnce } from "../core/idempotency";
import { QUIETLY, type StoredSource } from "./records";
import { createSources } from "./sources";
import { isAccepted, readFile } from "./text/readFile";
import type { Reading } from "./text/reading";

/** What was collected, as it came, and the text that is read from it. */
export function createOriginals(backend: Backend) {
  const sources = createSources(backend);
  const files = createFiles(backend);

  async function bytesOf(user: number, source: StoredSource) {
    return source.file ? files.read(source.file.stored) : Buffer.from(sources.originalOf(user, source));
  }

  async function readAgain(user: number, source: StoredSource): Promise<Reading> {
    if (!source.file) return { text: sources.originalOf(user, source) };
    const bytes = await files.read(source.file.stored);
    if (!bytes) throw notFound("原件不存在或已被删除");
    return readFile(user, source.original_name, bytes);
  }

  return {
    bytesOf,
    async upload(user: number, { name, type, bytes }: Upload, key?: string) {
      if (!isAccepted(name)) {
        throw new Refusal(400, "不支持这种文件，请选择 PDF、Word（.docx）、Markdown、文本、CSV 或图片");
      }
      const { text, warning = "" } = await readFile(user, name, bytes);
      const stored = await files.keep(user, bytes);
      const details = {
        original_name: name,
        file: { stored, type },
        parse_status: text ? "ready" : "failed",
        parse_error: warning,
      } as const;
      const source = writeOnce(backend, user, key, {
        scope: "knowledge_upload",
        write: () => sources.add(user, parse(name).name.trim() || name, text, details).id,
        find: (id) => sources.sources.get(user, id),
      });
      if (source.file?.stored !== stored) await files.remove(stored);
      return source;
    },
    async parseAgain(user: number, id: number) {
      const before = sources.findLive(user, id);
      const { text, warning: parse_error = "" } = await readAgain(user, before);
      const source = sources.findLive(user, id);
      if (source.revision !== before.revision)
        throw new Refusal(409, "解析期间正文已被修改，已保留修改后的正文");
      // A failure leaves a text that the user has typed.
      if (!text) return sources.sources.update(user, id, { parse_error }, QUIETLY);
      return sources.revise(user, source, text, { parse_error });
    },
  };
}
