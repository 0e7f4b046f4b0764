/*
 * Lets the user import a flomo ZIP archive in two steps, first a preview and then a confirmed
 * import. Choosing a file hands it to useFlomoImport, whose result is shown by Outcome with a
 * summary, some sample notes and a button to confirm. The same Outcome serves after the import,
 * when isDone hides the samples and the button. Errors and progress come from the hook as well, so
 * the panel itself keeps only whether it is open.
 */
import { FLOMO_ARCHIVE_MEGABYTES, type FlomoImportResult, type FlomoImportSample } from "common/notes";
import { ChevronDown, FileArchive } from "lucide-react";
import { useState } from "react";
import { Button, buttonLook, classes, Notice, Spinner } from "@/core/ui";
import { SettingsRow } from "../../SettingsRow";
import { summaryOf } from "./import-rules";
import { useFlomoImport } from "./useFlomoImport";

/**
 * Long notes are cut to six lines, with their own line breaks kept. The line on images and
 * attachments appears only when there is at least one of either.
 */
const Sample = ({ created_at, content, images, attachments }: FlomoImportSample) => (
  <li className="space-y-1 rounded-md border border-line px-3 py-2">
    <p className="text-faint text-xs">{created_at}</p>
    <p className="wrap-anywhere line-clamp-6 whitespace-pre-wrap">{content}</p>
    {images + attachments > 0 && (
      <p className="text-muted text-xs">
        含 {images} 张图片、{attachments} 个附件
      </p>
    )}
  </li>
);

interface OutcomeProps {
  result: FlomoImportResult;
  /**
   * False for a preview that awaits confirmation, true once the result is that of the import.
   */
  isDone: boolean;
  isBusy: boolean;
  confirm(): void;
}

/**
 * The button can be pressed if there are notes to add or attachments to repair. With ready 0 and
 * repairedAttachments 3 it offers to fill in the 3 attachments; with both 0 it is disabled. If
 * notes are ready, its label counts those alone, and the repairs are told in the paragraph above.
 */
function Outcome({ result, isDone, isBusy, confirm }: OutcomeProps) {
  const { ready, repairedAttachments, skippedFiles, samples } = result;
  return (
    <>
      <Notice tone={isDone ? "success" : "plain"}>{summaryOf(result, isDone)}</Notice>
      {!isDone && repairedAttachments > 0 && (
        <p className="text-success">
          检测到之前导入的记录缺少 {repairedAttachments} 个附件，确认后会自动补齐。
        </p>
      )}
      {skippedFiles > 0 && (
        <p className="text-warning">有 {skippedFiles} 个附件无法从压缩包安全匹配或格式不受支持。</p>
      )}
      {!isDone && (
        <>
          <ul className="space-y-2">
            {samples.map((sample) => (
              <Sample key={sample.created_at + sample.content} {...sample} />
            ))}
          </ul>
          <Button kind="primary" busy={isBusy} disabled={ready + repairedAttachments === 0} onClick={confirm}>
            {ready ? `确认导入 ${ready} 条` : `补齐 ${repairedAttachments} 个附件`}
          </Button>
        </>
      )}
    </>
  );
}

export function FlomoImportPanel() {
  const [isOpen, setOpen] = useState(false);
  // What is left in state is isDone, isBusy and confirm, which is just what Outcome needs besides
  // the result. A field added to the hook's return value would be spread into Outcome too.
  const { result, error, preview, ...state } = useFlomoImport();
  return (
    <>
      <SettingsRow title="导入 flomo" desc="从 flomo 导出的 ZIP 压缩包迁移笔记和图片">
        <Button aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          导入 flomo 压缩包
          <ChevronDown
            size={14}
            className={classes("-mr-1 text-faint transition-transform", isOpen && "rotate-180")}
          />
        </Button>
      </SettingsRow>
      <section
        aria-label="导入 flomo 笔记"
        hidden={!isOpen}
        className="flex flex-col gap-3 px-4 pb-4 text-sm"
      >
        <div>
          <p>
            在 flomo「设置 → 账号详情」导出笔记后，直接选择 ZIP
            压缩包。会迁移正文、链接、#标签、原始记录时间和图片。
          </p>
          <p className="mt-1 text-faint text-xs">
            压缩包最大 {FLOMO_ARCHIVE_MEGABYTES} MB。会保留图片及常见文档、音视频附件；重复笔记自动跳过。
          </p>
        </div>
        <label
          className={classes(
            buttonLook(),
            "relative cursor-pointer self-start outline-accent outline-offset-1 has-disabled:cursor-not-allowed has-disabled:opacity-50 has-focus-visible:outline-2",
          )}
        >
          <FileArchive size={14} />
          选择 flomo ZIP 压缩包
          <input
            type="file"
            aria-label="选择 flomo ZIP 压缩包"
            accept=".zip,application/zip"
            disabled={state.isBusy}
            className="sr-only"
            onChange={({ target }) => {
              // The file is taken out before the input is cleared. With no file chosen this passes
              // undefined, which makes the hook drop the earlier preview.
              preview(target.files?.[0]);
              // So that the same file can be chosen again.
              target.value = "";
            }}
          />
        </label>
        {state.isBusy && (
          <p role="status" className="flex items-center gap-1.5 text-muted">
            <Spinner size={14} />
            正在处理压缩包，请稍候…
          </p>
        )}
        {error && <Notice tone="danger">{error}</Notice>}
        <div aria-live="polite" className="space-y-3 empty:-mt-3">
          {result && <Outcome result={result} {...state} />}
        </div>
      </section>
    </>
  );
}
