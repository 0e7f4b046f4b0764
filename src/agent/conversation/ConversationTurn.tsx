import { type AgentProjectResource, isRunActive, isRunBusy } from "common/agent";
import { newId } from "common/new-id";
import { ArrowUpRight, Check, ChevronDown, ChevronLeft, ChevronRight, Copy, RotateCw } from "lucide-react";
import { useState } from "react";
import { useAction } from "@/core/async";
import { copyText } from "@/core/format";
import { Button, IconButton, Notice, Spinner } from "@/core/ui";
import { readStandingChoices } from "../composer/settings";
import { answerOfRun, processOf, type RunVersionGroup } from "../rules/threads";
import { useAgentStore } from "../state/store";
import { ActivityItem } from "./ActivityItem";
import { AnswerMarkdown, SafeLink } from "./markdown";
import { resultRenderers } from "./resultRenderers";

const STATUS_TEXTS = {
  queued: "正在准备回答…",
  running: "正在回复…",
  waiting_for_confirmation: "等待你的确认",
  cancelled: "已停止生成",
  failed: "回复中断，已保留已生成的内容",
  completed: "",
};

function AnswerSources({ resources = [] }: { resources?: AgentProjectResource[] }) {
  if (resources.length === 0) return null;
  return (
    <ul aria-label="回答来源" className="flex flex-wrap gap-1.5">
      {[...new Map(resources.map((source) => [`${source.type}:${source.id}`, source]))].map(
        ([key, source]) => (
          <li
            key={key}
            className="max-w-full truncate rounded-full border border-line px-2.5 py-1 text-muted text-xs"
          >
            <SafeLink url={source.available === false ? "" : (source.url ?? "")}>
              {source.label || source.id}
              {source.available === false && "（来源不可用）"} <ArrowUpRight size={12} className="inline" />
            </SafeLink>
          </li>
        ),
      )}
    </ul>
  );
}

export function ConversationTurn({
  group,
  number,
  last,
  busy,
}: {
  group: RunVersionGroup;
  number: number;
  last: boolean;
  busy: boolean;
}) {
  const { versions, original } = group;
  const { retryRun, submitTask } = useAgentStore();
  const regenerate = useAction("重新生成失败，请重试。", { inline: true });
  const goOn = useAction("发送失败，请重试", { inline: true });
  /** One request for the rest, however often it has to be sent. */
  const [goOnKey] = useState(newId);
  const [choice, setChoice] = useState<{ latestId: string; place: number }>();
  const [copied, setCopied] = useState<{ runId: string; text: string; failed: boolean }>();
  const [detailsOf, setDetailsOf] = useState<string>();
  const newest = versions.at(-1) ?? original;
  const place = choice?.latestId === newest.id ? choice.place : versions.length - 1;
  const shown = versions[place] ?? newest;
  const request = [original, ...versions]
    .flatMap((run) => run.items)
    .find((item) => item.type === "user_request");
  const { result, text } = answerOfRun(shown);
  const Result = result && resultRenderers.resolve(result)?.renderResult;
  const { status } = isRunBusy(newest.status) ? newest : shown;
  const process = processOf(shown);
  const isOpen = detailsOf === shown.id;
  const isCopied = copied?.runId === shown.id && copied.text === text && !copied.failed;
  const askForRest = () =>
    submitTask(
      { ...readStandingChoices(), input: "请从断开的地方继续。", context: newest.context ?? {} },
      goOnKey,
    );
  async function copy() {
    const failed = await copyText(text).then(
      () => false,
      () => true,
    );
    setCopied({ runId: shown.id, text, failed });
  }
  return (
    <li aria-label={`第 ${number} 轮对话`} data-status={shown.status} className="space-y-5">
      {request && (
        <p className="ml-auto w-fit max-w-[85%] whitespace-pre-wrap rounded-2xl bg-hover px-4 py-2.5 [overflow-wrap:anywhere]">
          {request.content}
        </p>
      )}
      <section aria-label="AI 回答" aria-busy={isRunBusy(shown.status)} className="space-y-3">
        {text && (Result ? <Result result={result.result} /> : <AnswerMarkdown text={text} />)}
        {STATUS_TEXTS[status] && (
          <p role="status" className="flex items-center gap-2 text-muted text-sm">
            {isRunActive(status) && <Spinner size={14} />}
            {STATUS_TEXTS[status]}
          </p>
        )}
        {result?.result.isCut && (
          <Notice
            action={
              last &&
              shown === newest && (
                <Button size="sm" disabled={busy} busy={goOn.isBusy} onClick={() => goOn.run(askForRest)}>
                  继续回答
                </Button>
              )
            }
          >
            回答达到了长度上限，在这里断开。
          </Notice>
        )}
        {goOn.error && <Notice tone="danger">{goOn.error}</Notice>}
        <AnswerSources resources={result?.result.resources} />
        {shown.items.map((item) => item.type === "error" && <ActivityItem key={item.id} item={item} />)}
        {versions.flatMap((run) =>
          run.items.map(
            (item) =>
              item.type === "confirmation" &&
              !item.decision && (
                <ActivityItem
                  key={`${run.id}:${item.id}`}
                  item={item}
                  readOnly={run.context?.metadata?.readOnly}
                />
              ),
          ),
        )}
        {process.length > 0 && (
          <button
            type="button"
            aria-expanded={isOpen}
            onClick={() => setDetailsOf(isOpen ? undefined : shown.id)}
            className="flex items-center gap-1 py-1 text-muted text-sm hover:text-ink"
          >
            查看过程 {process.length}
            {isOpen ? <ChevronDown size={14} /> : <ChevronRight size={14} />}
          </button>
        )}
        {isOpen && (
          <div className="space-y-3 border-line border-l pl-4">
            {process.map((item) => (
              <ActivityItem key={item.id} item={item} />
            ))}
          </div>
        )}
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
                onClick={() => setChoice({ latestId: newest.id, place: place - 1 })}
              >
                <ChevronLeft size={14} />
              </IconButton>
              {place + 1} / {versions.length}
              <IconButton
                size="sm"
                label="下一版回答"
                disabled={shown === newest}
                onClick={() => setChoice({ latestId: newest.id, place: place + 1 })}
              >
                <ChevronRight size={14} />
              </IconButton>
            </fieldset>
          )}
          {last && (
            <Button
              kind="quiet"
              size="sm"
              aria-label="重新生成"
              icon={<RotateCw size={14} />}
              disabled={busy || regenerate.isBusy || !request?.content.trim()}
              onClick={() => regenerate.run(() => retryRun(newest))}
            >
              {regenerate.isBusy ? "正在重新生成" : "重新生成"}
            </Button>
          )}
        </div>
        {copied?.failed && copied.runId === shown.id && <Notice>复制失败，请手动选择文字复制。</Notice>}
        {regenerate.error && <Notice tone="danger">重新生成失败，请重试。</Notice>}
      </section>
    </li>
  );
}
