/*
 * Runs the import as two calls to the same endpoint, with one piece of state that holds the latest
 * result and, until the import succeeds, its file. Whether the file is still there decides isDone,
 * which therefore means something only while there is a result.
 */
import type { FlomoImportResult } from "common/notes";
import { useState } from "react";
import { api, clearRequestCache } from "@/core/api";
import { useAction } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { checkArchive } from "./import-rules";

export function useFlomoImport() {
  // The file is held from its preview until it has been imported.
  const [held, setHeld] = useState<{ result: FlomoImportResult; file?: File }>();
  const { run, isBusy, error } = useAction("压缩包读取失败", { inline: true });

  const preview = (file?: File) =>
    run(async () => {
      setHeld(undefined);
      if (!file) return;
      checkArchive(file);
      setHeld({ file, result: await api.notes.importFlomo(file) });
    });

  const confirm = () =>
    run(async () => {
      if (!held?.file) return;
      try {
        // Leaving out the file turns isDone true. If the call throws, the held file stays, so
        // confirm can be tried again.
        setHeld({ result: await api.notes.importFlomo(held.file, false) });
      } catch (reason) {
        throw new Error(messageOf(reason, "导入失败，可重试；已导入的笔记会自动跳过"));
      } finally {
        // One that failed may have added some, too.
        clearRequestCache();
      }
    });

  return { result: held?.result, isDone: !held?.file, isBusy, error, preview, confirm };
}
