/*
 * Draws the buttons under an answer: copying its text, stepping through its versions and asking
 * for a new one. The parent owns the place of the shown version and hears of each step through
 * `onPlace`; only the outcome of copying and the progress of a retry are held here. When either of
 * these fails, a notice appears below the row.
 */
import type { AgentRun } from "common/agent";
import { Check, ChevronLeft, ChevronRight, Copy, RotateCw } from "lucide-react";
import { useState } from "react";
import { useAction } from "@/core/async";
import { copyText } from "@/core/format";
import { Button, IconButton, Notice } from "@/core/ui";
import { useAgentStore } from "../state/store";

interface AnswerActionsProps {
  text: string;
  /** All answers to one request, and the place of the one that is shown. */
  versions: AgentRun[];
  /**
   * Counts from zero, so the label adds one: place 1 among three versions reads "2 / 3". The
   * arrows are disabled at 0 and at the last place, which keeps the steps within the list.
   */
  place: number;
  onPlace(place: number): void;
  /** Only the last turn of a conversation can be answered anew. */
  isLast: boolean;
  canRegenerate: boolean;
}

/**
 * The outcome is stored with the text that it belongs to. When the text changes, by streaming or
 * by a step to another version, the comparison fails and both flags become false without a reset.
 */
function useCopy(text: string) {
  const [copied, setCopied] = useState<{ text: string; failed: boolean }>();
  async function copy() {
    // A rejection is turned into `true` here, so the click handler leaves no unhandled rejection
    // and the failure can be shown.
    const failed = await copyText(text).then(
      () => false,
      () => true,
    );
    setCopied({ text, failed });
  }
  return {
    copy,
    isCopied: copied?.text === text && !copied.failed,
    hasFailed: copied?.text === text && copied.failed,
  };
}

export function AnswerActions(props: AnswerActionsProps) {
  const { text, versions, place, onPlace, isLast, canRegenerate } = props;
  const { retryRun } = useAgentStore();
  const regenerate = useAction("重新生成失败，请重试。", { inline: true });
  const { copy, isCopied, hasFailed } = useCopy(text);
  // A retry is based on the newest version, whichever one is shown. Without versions this is
  // undefined and the button is left out.
  const newest = versions.at(-1);
  return (
    <>
      <div className="-ml-2 flex items-center gap-1 text-muted text-sm">
        {text && (
          <Button
            kind="quiet"
            size="sm"
            aria-label="复制回答"
            title={isCopied ? "已复制" : "复制回答"}
            icon={isCopied ? <Check size={14} /> : <Copy size={14} />}
            onClick={copy}
          >
            {isCopied ? "已复制" : "复制"}
          </Button>
        )}
        {versions.length > 1 && (
          <fieldset aria-label="回答版本" className="flex items-center tabular-nums">
            <IconButton
              size="sm"
              label="上一版回答"
              disabled={place === 0}
              onClick={() => onPlace(place - 1)}
            >
              <ChevronLeft size={14} />
            </IconButton>
            {place + 1} / {versions.length}
            <IconButton
              size="sm"
              label="下一版回答"
              disabled={place === versions.length - 1}
              onClick={() => onPlace(place + 1)}
            >
              <ChevronRight size={14} />
            </IconButton>
          </fieldset>
        )}
        {isLast && newest && (
          <Button
            kind="quiet"
            size="sm"
            aria-label="重新生成"
            icon={<RotateCw size={14} />}
            disabled={!canRegenerate || regenerate.isBusy}
            onClick={() => regenerate.run(() => retryRun(newest))}
          >
            {regenerate.isBusy ? "正在重新生成" : "重新生成"}
          </Button>
        )}
      </div>
      {hasFailed && <Notice>复制失败，请手动选择文字复制。</Notice>}
      {regenerate.error && <Notice tone="danger">{regenerate.error}</Notice>}
    </>
  );
}
