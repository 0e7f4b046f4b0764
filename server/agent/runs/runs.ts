import { type AgentDecision, type AgentTask, isRunActive, isRunBusy } from "common/agent";
import { firstLine } from "../../agent-tools";
import type { Backend } from "../../core/backend";
import { notFound, Refusal } from "../../core/http";
import { type PinnedSkill, RUN, type StoredRun, type StoredThread } from "../records";
import { createRuntime, isReadOnly } from "../runtime";
import { createSkillPins } from "../skill-pins";
import { createThreads } from "../threads";
import { createEndings } from "./endings";
import { createJournal } from "./journal";
import { liveOf } from "./live";
import { startLoop } from "./loop";
import { createPermissions } from "./permissions";

interface NewRun {
  /** Under which the client sent the message. */
  key?: string;
  task: AgentTask;
  skill: PinnedSkill | null;
  retried?: StoredRun;
}

/** What a user does with runs. */
export function createRuns(backend: Backend) {
  const { data, clock } = backend;
  const runs = data.collection(RUN);
  const { threads, find, refuseBusy } = createThreads(backend);
  const runtime = createRuntime(backend);
  const skills = createSkillPins(backend);
  const permissions = createPermissions(backend);
  const { loops } = liveOf(backend);

  const contextOf = ({ context }: AgentTask) => ({
    metadata: { ...context.metadata, readOnly: isReadOnly() },
  });

  /** Stores the run as queued, without starting it. */
  function add(user: number, thread: StoredThread, { task, skill, retried, key }: NewRun): StoredRun {
    const createdAt = clock.now().toISOString();
    const run = runs.insert(user, {
      thread: thread.id,
      original: retried ? (retried.original ?? retried.id) : null,
      task,
      skill,
      shown: {
        threadId: `${thread.id}`,
        status: "queued",
        eventCursor: 0,
        retryOf: retried && `${retried.id}`,
        context: contextOf(task),
        items: [{ type: "user_request", id: key || "request", content: task.input, createdAt }],
      },
      updatedAt: createdAt,
      question: null,
      sources: [],
      namedTodos: [...task.input.matchAll(/待办\s*#(\d+)/g)].map(([, id]) => Number(id)),
      changedTodos: [],
      signature: "",
    });
    const atFirst = thread.runs.length === 0 && {
      title: firstLine(task.input),
      metadata: task.context.metadata,
    };
    threads.update(user, thread.id, {
      ...atFirst,
      runs: [...thread.runs, run.id],
      skill: skill ?? thread.skill,
    });
    return run;
  }

  function begin(user: number, thread: StoredThread, wanted: NewRun): StoredRun {
    refuseBusy(user, thread, wanted.retried ? "重新生成" : "发送消息");
    if (!runtime.status(user).ready) {
      throw new Refusal(503, "Agent 模型服务尚未配置，请完成平台模型设置后重试");
    }
    if (wanted.skill) skills.requireTools(wanted.skill, permissions.allowed(user, contextOf(wanted.task)));
    const run = data.transaction(() => add(user, thread, wanted));
    startLoop(backend, createJournal(backend, user, run.id));
    return run;
  }

  return {
    runs,
    add,
    submit(user: number, threadId: number, task: AgentTask, key?: string) {
      const thread = find(user, threadId);
      const skill = skills.pin(task.context.metadata?.skillId, thread.skill);
      return begin(user, thread, { task, skill, key });
    },
    retry(user: number, id: number) {
      const retried = createJournal(backend, user, id).run();
      return begin(user, find(user, retried.thread), { task: retried.task, skill: retried.skill, retried });
    },
    cancel(user: number, id: number): StoredRun {
      const journal = createJournal(backend, user, id);
      if (isRunBusy(journal.run().shown.status)) {
        createEndings(backend, journal).cancel();
        loops.get(id)?.controller.abort();
      }
      return journal.run();
    },
    /** The id of a confirmation begins with that of its run. */
    decide(user: number, confirmationId: string, decision: AgentDecision): StoredRun {
      const run = runs.get(user, Number.parseInt(confirmationId, 10));
      const item = run?.shown.items.find(({ id }) => id === confirmationId);
      if (!run || item?.type !== "confirmation") throw notFound("这项待确认操作不存在");
      if (item.decision) throw new Refusal(400, "这项操作已经处理过了");
      if (decision === "confirmed" && isReadOnly()) throw new Refusal(403, "当前只读问答，不执行此操作。");
      const journal = createJournal(backend, user, run.id);
      const status = decision === "confirmed" ? "completed" : "cancelled";
      data.transaction(() => {
        journal.emit({ type: "item.completed", item: { ...item, decision, status } });
        journal.emit({ type: "run.started" });
      });
      startLoop(backend, journal);
      return journal.run();
    },
    /** When the server starts or stops, no loop works on. A run that waits for the user needs none, and stays. */
    failUnfinished() {
      for (const user of runs.owners()) {
        for (const { id } of runs.list(user).filter(({ shown }) => isRunActive(shown.status))) {
          loops.get(id)?.controller.abort();
          createEndings(backend, createJournal(backend, user, id)).fail(
            "服务重新启动，这次回复被中断，请重新生成。",
          );
        }
      }
    },
  };
}
