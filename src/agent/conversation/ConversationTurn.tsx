/*
 * Draws one turn: the request, one version of its answer, and what goes with that, such as
 * sources, open confirmations and buttons. The version is found by a place held in state, with the
 * newest as the default. The status line and the confirmations also look beyond the shown version,
 * so that work under way stays in sight while an older answer is read.
 */
import { isRunActive, isRunBusy } from "common/agent";
import { useState } from "react";
import { Spinner } from "@/core/ui";
import { answerOfRun, type RunVersionGroup } from "../rules/threads";
import { ActivityItem } from "./ActivityItem";
import { AnswerActions } from "./AnswerActions";
import { AnswerProcess, AnswerSources, CutAnswer } from "./answer-pieces";
import { AnswerMarkdown } from "./markdown";
import { resultRenderers } from "./resultRenderers";

const STATUS_TEXTS = {
  queued: "正在准备回答…",
  running: "正在回复…",
  waiting_for_confirmation: "等待你的确认",
  cancelled: "已停止生成",
  failed: "回复中断，已保留已生成的内容",
  completed: "",
};

/** The browser lays out only the turns in sight: 300 long ones would take it seconds. */
const SKIPPED_OFF_SCREEN =
  "-mx-2 px-2 [contain-intrinsic-size:auto_400px] [content-visibility:var(--off-screen)]";

interface ConversationTurnProps {
  group: RunVersionGroup;
  number: number;
  last: boolean;
  busy: boolean;
}

/** A request with the answer that was chosen among its versions. */
export function ConversationTurn({ group, number, last, busy }: ConversationTurnProps) {
  const { versions, original } = group;
  const [choice, setChoice] = useState<{ latestId: string; place: number }>();
  const newest = versions.at(-1) ?? original;
  // A choice holds only while the same run is the newest. If place 0 of three versions was chosen
  // and a fourth arrives, `newest.id` no longer matches and the place becomes 3, the new answer.
  const place = choice?.latestId === newest.id ? choice.place : versions.length - 1;
  // Without versions the place is -1 and finds nothing, so `newest`, which is then the original
  // run, is shown.
  const shown = versions[place] ?? newest;
  // The original is searched first; the request of a later version serves only if the original
  // holds none.
  const request = [original, ...versions]
    .flatMap((run) => run.items)
    .find((item) => item.type === "user_request");
  const { result, text } = answerOfRun(shown);
  const Result = result && resultRenderers.resolve(result)?.renderResult;
  // While the newest run is busy its status is the one told, even below an older version.
  // Otherwise the text describes the version on show.
  const { status } = isRunBusy(newest.status) ? newest : shown;

  // Open confirmations are gathered from all versions, so their keys join the run's id to the
  // item's: equal item ids in two runs would otherwise clash.
  return (
    <li
      aria-label={`第 ${number} 轮对话`}
      data-status={shown.status}
      className={`space-y-5 ${last ? "" : SKIPPED_OFF_SCREEN}`}
    >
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
          <CutAnswer context={newest.context} canGoOn={last && shown === newest} busy={busy} />
        )}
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
        <AnswerProcess key={shown.id} run={shown} />
        <AnswerActions
          text={text}
          versions={versions}
          place={place}
          onPlace={(next) => setChoice({ latestId: newest.id, place: next })}
          isLast={last}
          canRegenerate={!busy && Boolean(request?.content.trim())}
        />
      </section>
    </li>
  );
}
