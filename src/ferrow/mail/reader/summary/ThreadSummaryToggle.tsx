/*
 * Shows a button that unfolds a thread's AI summary below it, or nothing where AI is disabled. The
 * inner component is mounted only while open, and mounting it is what starts the query. The
 * Markdown renderer is loaded separately, and already when the pointer reaches the button, so that
 * it may be there by the click.
 */
import { ChevronDown, Sparkles } from "lucide-react";
import { useState } from "react";
import { classes } from "@/core/ui/classes";
import { useIsAIEnabled } from "../../../core/data/settings";
import { useThreadSummary } from "../../../core/data/thread";
import { deferred } from "../../../core/deferred";
import { Button } from "../../../core/kit/Button";

/**
 * Serves both waits, for the summary and for its renderer, so the user sees one unchanged message.
 */
const GENERATING = <p role="status">正在生成摘要…</p>;
const SummaryText = deferred(async () => (await import("./SummaryText")).SummaryText, GENERATING);

function Summary({ threadId }: { threadId: string }) {
  const { data, isLoading, isError, refetch } = useThreadSummary(threadId);
  if (isLoading) return GENERATING;
  if (isError)
    return (
      <p role="alert">
        摘要生成失败{" "}
        <Button variant="link" size="xs" className="h-auto px-1" onClick={() => refetch()}>
          重试
        </Button>
      </p>
    );
  // An empty short summary is treated like a missing one.
  return data?.data.short ? <SummaryText markdown={data.data.short} /> : "暂无摘要";
}

/** Asks for the summary only once it is opened. */
export function ThreadSummaryToggle({ threadId }: { threadId: string }) {
  const [isOpen, setIsOpen] = useState(false);
  // Both hooks run before this return, as hooks must run in the same order on every render.
  if (!useIsAIEnabled()) return null;
  return (
    <>
      <Button
        variant="ghost"
        size="xs"
        aria-expanded={isOpen}
        className="-ml-2 h-7 px-2 font-normal aria-expanded:not-hover:bg-transparent"
        onPointerEnter={SummaryText.prefetch}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Sparkles className="size-3.5 text-violet" />
        AI 摘要
        <ChevronDown className={classes("size-3.5 transition-transform", isOpen && "rotate-180")} />
      </Button>
      {isOpen && (
        <div className="basis-full rounded-lg bg-violet-soft px-3 py-2 text-[13px] text-muted leading-5.5">
          <Summary threadId={threadId} />
        </div>
      )}
    </>
  );
}
