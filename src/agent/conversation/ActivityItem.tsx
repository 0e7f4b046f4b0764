/*
 * Draws one item of a run, with a look chosen by the item's type. An action or an artifact goes
 * first to a component registered for it, and the built-in row is the fallback. A confirmation
 * without a decision becomes a card whose buttons send the answer through the agent store; once
 * decided, it is an ordinary row. An item whose type has no case, such as a user request or a
 * result, draws nothing, so a caller may pass it without harm.
 */
import type { AgentConfirmation, AgentDecision, AgentPlanStep, AgentRunItem } from "common/agent";
import { ArrowUpRight, Ban, Check, CircleAlert, Eye, Pencil } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useAction } from "@/core/async";
import { Badge, Button, Notice, Spinner } from "@/core/ui";
import { useAgentStore } from "../state/store";
import { resultRenderers } from "./resultRenderers";

const RISKS = { external: "将操作外部服务", destructive: "高风险操作", write: "将修改数据" };
const VERBS = { write: "操作", navigate: "打开", read: "读取" };
const APPROVALS = { automatic: "安全操作已自动批准", manual: "已手动确认", none: "无需审批" };
const STEP_LOOKS = {
  pending: "text-muted",
  in_progress: "text-accent",
  completed: "",
  blocked: "text-danger",
};

/**
 * Whatever is left after the named statuses ends as a tick, an absent status included. A new
 * status would therefore look like finished work until it gets a branch of its own here.
 */
function ActivityStatusDot({ status }: { status?: string }) {
  if (status === "running") return <Spinner size={14} />;
  if (status === "cancelled") return <Ban size={14} className="text-faint" />;
  return status === "failed" ? (
    <CircleAlert size={14} className="text-danger" />
  ) : (
    <Check size={14} className="text-success" />
  );
}

const Row = (props: { status?: string; label: string; badges?: ReactNode; children?: ReactNode }) => (
  <div className="text-sm">
    <div className="flex flex-wrap items-center gap-2">
      <ActivityStatusDot status={props.status} />
      <strong className="font-medium">{props.label}</strong>
      {props.badges}
    </div>
    <div className="whitespace-pre-wrap pl-5.5 text-muted [overflow-wrap:anywhere]">{props.children}</div>
  </div>
);

/**
 * An empty or absent text is returned as it is, and React draws nothing for it, so a row has no
 * label standing without its fact.
 */
const Fact = ({ name, text }: { name: string; text?: string }) =>
  text && (
    <p className="mt-0.5 flex gap-2">
      <span className="shrink-0 text-faint">{name}</span>
      <span className="min-w-0">{text}</span>
    </p>
  );

/**
 * Only steps with the status "completed" are counted: with one completed, one blocked and two
 * pending the heading reads 1/4. A completed step also shows a tick in place of its number.
 */
const TaskPlan = ({ steps }: { steps: AgentPlanStep[] }) => (
  <section aria-label="任务计划" className="space-y-1 text-sm">
    <h3 className="font-medium">
      执行计划{" "}
      <span className="font-normal text-muted">
        {steps.filter(({ status }) => status === "completed").length}/{steps.length} 已完成
      </span>
    </h3>
    <ol className="space-y-1">
      {steps.map((step) => (
        <li key={step.number} className={`flex items-center gap-2 ${STEP_LOOKS[step.status]}`}>
          <span className="w-3.5 shrink-0 text-center">
            {step.status === "completed" ? <Check size={14} /> : step.number}
          </span>
          <strong className="font-medium">{step.title}</strong>
          <span className="text-muted">{step.evidence}</span>
        </li>
      ))}
    </ol>
  </section>
);

/**
 * With `readOnly` the confirming button is left out but the cancelling one stays, so an open
 * request can still be settled.
 */
function ConfirmationCard({ item, readOnly }: { item: AgentConfirmation; readOnly?: boolean }) {
  const { resolveConfirmation } = useAgentStore();
  const { run, isBusy, error } = useAction("操作未完成，请重试", { inline: true });
  const [decision, setDecision] = useState<AgentDecision>();
  // The choice stays in state after its request has ended, so it counts only while the action is
  // busy. After a failure both buttons have their resting labels again and either can be pressed.
  const inFlight = isBusy ? decision : undefined;
  // Records the choice along with starting the request: both buttons are disabled meanwhile, and
  // this tells which of them shows the progress.
  function decide(chosen: AgentDecision) {
    setDecision(chosen);
    void run(() => resolveConfirmation(item.confirmationId, chosen));
  }
  // A risk without an entry in `RISKS` gets the words for a write but the danger tone, because
  // only the exact value "write" is toned as a warning.
  return (
    <div className="space-y-2 rounded-xl border border-line-strong bg-raised p-4">
      <Badge tone={item.risk === "write" ? "warning" : "danger"}>{RISKS[item.risk] ?? RISKS.write}</Badge>
      <h3 className="font-medium">{item.title}</h3>
      <p className="whitespace-pre-wrap text-muted text-sm [overflow-wrap:anywhere]">{item.description}</p>
      {item.reason && <p className="text-muted text-sm">{item.reason}</p>}
      {readOnly && <p className="text-muted text-sm">当前只读问答，不执行此操作。</p>}
      {error && <Notice tone="danger">操作未完成，请重试</Notice>}
      <div className="flex justify-end gap-2">
        <Button disabled={isBusy} busy={inFlight === "cancelled"} onClick={() => decide("cancelled")}>
          {inFlight === "cancelled" ? "取消中" : "取消"}
        </Button>
        {!readOnly && (
          <Button
            kind="primary"
            disabled={isBusy}
            busy={inFlight === "confirmed"}
            onClick={() => decide("confirmed")}
          >
            {inFlight === "confirmed" ? "执行中" : "确认并执行"}
          </Button>
        )}
      </div>
    </div>
  );
}

export function ActivityItem({ item, readOnly }: { item: AgentRunItem; readOnly?: boolean }) {
  // Nothing may be registered for the item, and the empty object lets the destructuring go on with
  // both names undefined. They are capitalised because JSX takes a lower-case tag for an HTML
  // element.
  const { renderAction: Action, renderArtifact: Artifact } = resultRenderers.resolve(item) ?? {};
  switch (item.type) {
    case "plan":
      return <TaskPlan steps={item.steps} />;
    case "confirmation":
      if (!item.decision) return <ConfirmationCard item={item} readOnly={readOnly} />;
      // Either decision gets the same sign, and the badge alone tells them apart. A tick would
      // claim that the step was carried out, which agreement by itself does not show.
      return (
        <Row
          // What was done stands as an action.
          status="cancelled"
          label={item.title}
          badges={<Badge>{item.decision === "confirmed" ? "已手动确认" : "已取消"}</Badge>}
        >
          {item.description}
        </Row>
      );
    case "error":
      return (
        <Row status="failed" label="这次回复没有完成">
          {item.message}
        </Row>
      );
    case "artifact":
      // The fallback row passes no status and so has a tick. An empty title gives way to the
      // artifact's type.
      return Artifact ? (
        <Artifact artifact={item.artifact} />
      ) : (
        <Row label="文件">
          {item.artifact.title || item.artifact.type} <ArrowUpRight size={12} className="inline" />
        </Row>
      );
    case "progress":
      return (
        <Row status={item.status} label={item.label}>
          {item.detail}
        </Row>
      );
    case "action": {
      // A registered component replaces the whole row, its status sign included, so it has to show
      // the status itself.
      if (Action) return <Action item={item} />;
      const { activity, status, label } = item;
      // Kind, target and approval all come from `activity`, so an action without it can show only
      // its label and `detail`.
      if (!activity)
        return (
          <Row status={status} label={label}>
            {item.detail}
          </Row>
        );
      // Input and output take the place of `detail` here, which is not drawn for an action that
      // has an `activity`.
      return (
        <Row
          status={status}
          label={label}
          badges={
            <>
              <Badge tone={activity.kind === "write" ? "accent" : "plain"}>
                {activity.kind === "write" ? <Pencil size={11} /> : <Eye size={11} />}
                {VERBS[activity.kind]} · {activity.target}
              </Badge>
              <Badge>{APPROVALS[activity.approval]}</Badge>
            </>
          }
        >
          <Fact name="范围" text={activity.input} />
          <Fact name="结果" text={activity.output} />
        </Row>
      );
    }
    default:
      return null;
  }
}
