/*
 * Holds the rules of the flomo import that need no React: the check made before an upload, and the
 * sentence that sums up a preview or a finished import.
 */
import { FLOMO_ARCHIVE_MEGABYTES, type FlomoImportResult } from "common/notes";

/** Fails for a file that is not worth sending. */
export function checkArchive({ name, size }: Pick<File, "name" | "size">) {
  // Looks at the end of the name alone, in either case, so "Notes.ZIP" passes whatever its
  // content.
  if (!/\.zip$/i.test(name)) throw new Error("请选择 flomo 导出的 .zip 压缩包。");
  // A megabyte counts as 2 ** 20 bytes here, and a file of exactly the limit still passes.
  if (size > FLOMO_ARCHIVE_MEGABYTES * 2 ** 20)
    throw new Error(`压缩包超过 ${FLOMO_ARCHIVE_MEGABYTES} MB，请在 flomo 中按标签或搜索条件分批导出。`);
}

export function summaryOf(result: FlomoImportResult, isDone: boolean) {
  const { total, ready, imported, importedImages, importedAttachments } = result;
  const { repairedNotes, repairedAttachments, images, attachments, duplicates, invalid } = result;
  const outcome = isDone
    ? `导入完成：新增 ${imported} 条笔记、${importedImages} 张图片和 ${importedAttachments} 个附件`
    : `识别 ${total} 条，可导入 ${ready} 条`;
  const repairs =
    isDone && repairedAttachments ? `；为 ${repairedNotes} 条既有笔记补齐 ${repairedAttachments} 个附件` : "";
  return `${outcome}${repairs}；图片 ${images} 张，其他附件 ${attachments} 个，重复 ${duplicates} 条，无效或空白 ${invalid} 条。`;
}
