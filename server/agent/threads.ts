/*
 * Keeps the agent's conversations and hands them out, singly or as one list. `show` builds a
 * single conversation and looks up its sources anew, whereas `json` joins bytes that were prepared
 * once per run, so that a long list is cheap to send. Both take the fields other than the runs
 * from `withoutRuns`. Runs are stored apart from their thread, which holds only their ids in
 * order. `refuseBusy` guards changes that must not happen under a running answer.
 */
import { type AgentContext, type AgentRun, type AgentThread, isRunBusy } from "common/agent";
import type { Backend } from "../core/backend";
import { notFound, Refusal } from "../core/http";
import { createProjects } from "./projects/projects";
import { RUN, type StoredRun, type StoredThread, showRun, THREAD } from "./records";
import { createResources } from "./resources";
import { createSkillPins } from "./skill-pins";

/** The page opens with many conversations whole. A record never changes in place, so a run's bytes are written once. */
const written = new WeakMap<StoredRun, Buffer>();

/**
 * The key is the record object itself. An updated run is a new object and so is written anew,
 * while the bytes of the old one can be collected along with it.
 */
function bytesOf(run: StoredRun): Buffer {
  const bytes = written.get(run) ?? Buffer.from(JSON.stringify(showRun(run)));
  written.set(run, bytes);
  return bytes;
}

/** For so many bytes of runs a brief list has the latest conversations whole. One alone gets a quarter at most. */
const ROOM = 1_000_000;

const COMMA = Buffer.from(",");
const END = Buffer.from("]}");

export function createThreads(backend: Backend) {
  const threads = backend.data.collection(THREAD);
  const runs = backend.data.collection(RUN);
  const projects = createProjects(backend);
  const resources = createResources(backend);
  const skills = createSkillPins(backend);

  function find(user: number, id: number): StoredThread {
    const thread = threads.get(user, id);
    if (!thread) throw notFound("对话不存在或已被删除");
    return thread;
  }

  // An id whose run is gone is skipped.
  const runsOf = (user: number, thread: StoredThread) =>
    thread.runs.flatMap((id) => runs.get(user, id) ?? []);
  // A thread without runs asks for id 0, and the callers handle an undefined result.
  const lastRun = (user: number, thread: StoredThread) => runs.get(user, thread.runs.at(-1) ?? 0);
  const projectOf = (user: number, id: string | null) =>
    id === null ? null : projects.find(user, Number(id)).id;

  // `before` is the action as words for the message, such as 移动对话.
  function refuseBusy(user: number, thread: StoredThread, before: string) {
    const last = lastRun(user, thread);
    if (last && isRunBusy(last.shown.status)) {
      throw new Refusal(409, `请先停止生成或处理待确认操作，再${before}。`);
    }
  }

  // The time of the last activity is that of the latest run, or of the creation where there is
  // none. `json` sorts by it.
  function withoutRuns(user: number, thread: StoredThread): Omit<AgentThread, "runs"> {
    const { id, title, project, createdAt, metadata } = thread;
    return {
      id: `${id}`,
      title,
      projectId: project === null ? null : `${project}`,
      createdAt,
      updatedAt: lastRun(user, thread)?.updatedAt ?? createdAt,
      context: {
        metadata,
        project: project === null ? undefined : { name: projects.find(user, project).name },
      },
    };
  }

  /** A source may have been renamed or deleted since the answer. */
  function withPresentSources(user: number, run: StoredRun): AgentRun {
    // The list from `json` skips this step and has the sources as stored.
    const sources = run.sources.map((link) => resources.show(user, link));
    // Copies are made all the way down. Changing the stored items in place would leave the bytes
    // in `written` out of date.
    const items = run.shown.items.map((item) =>
      item.type === "result" ? { ...item, result: { ...item.result, resources: sources } } : item,
    );
    return { ...showRun(run), items };
  }

  return {
    threads,
    find,
    runsOf,
    refuseBusy,
    show(user: number, id: number): AgentThread {
      const thread = find(user, id);
      const shown = runsOf(user, thread).map((run) => withPresentSources(user, run));
      return { ...withoutRuns(user, thread), runs: shown };
    },
    /** All threads as a JSON list, the one with the latest activity first. In a brief list older ones lack their runs. */
    json(user: number, isBrief = false): Buffer<ArrayBuffer> {
      // With Infinity the quarter below is infinite too, so a full list leaves nothing out.
      let room = isBrief ? ROOM : Infinity;
      const most = room / 4;
      /** None when they are left out. Where no room is left, they are not even turned into bytes. */
      function piecesOf(thread: StoredThread) {
        const last = lastRun(user, thread);
        // A conversation without runs, or with a busy one, comes whole whatever its size.
        const isNeeded = !last || isRunBusy(last.shown.status);
        if (!isNeeded && room <= 0) return undefined;
        const pieces = runsOf(user, thread).map(bytesOf);
        const size = pieces.reduce((sum, { length }) => sum + length, 0);
        // Too large a conversation is left out without using up room, so smaller, older ones may
        // still fit.
        if (!isNeeded && size > most) return undefined;
        // A needed conversation is charged a quarter at most: 300,000 bytes of a busy one take
        // 250,000 and leave 750,000. Room may fall below zero, as when 200,000 bytes are taken
        // with 100,000 left, and finished conversations after that are left out.
        room -= Math.min(size, most);
        return pieces;
      }
      // Must be sorted before the room is shared out, since the first in line get it. At equal
      // times the higher id goes first.
      const all = threads
        .list(user)
        .map((thread) => ({ thread, head: withoutRuns(user, thread) }))
        .map((each) => ({ ...each, time: Date.parse(each.head.updatedAt) }))
        .sort((a, b) => b.time - a.time || b.thread.id - a.thread.id);
      const parts = all.flatMap(({ thread, head }, index) => {
        const pieces = piecesOf(thread);
        const begunBy = runs.get(user, thread.runs[0] ?? 0)?.shown.items[0]?.id;
        const shown = pieces ? head : { ...head, isBrief: true, begunBy };
        // The closing brace of the head is cut off and the runs are added by hand: `{"id":"7"}`
        // becomes `{"id":"7","runs":[`, and `END` closes both. The runs' bytes thus go in without
        // being parsed or written again.
        return [
          Buffer.from(`${index > 0 ? "," : ""}${JSON.stringify(shown).slice(0, -1)},"runs":[`),
          ...(pieces ?? []).flatMap((piece, place) => (place > 0 ? [COMMA, piece] : piece)),
          END,
        ];
      });
      return Buffer.concat([Buffer.from("["), ...parts, Buffer.from("]")]);
    },
    // The skill is pinned here, at the start, with its version and hash.
    create: (user: number, { context, projectId }: { context: AgentContext; projectId: string | null }) =>
      threads.insert(user, {
        title: "新对话",
        project: projectOf(user, projectId),
        createdAt: backend.clock.now().toISOString(),
        metadata: context.metadata,
        skill: skills.pin(context.metadata?.skillId),
        runs: [],
        hasForeignText: false,
      }),
    move(user: number, id: number, projectId: string | null) {
      // `find` comes first, so an unknown conversation is reported as missing before its runs are
      // looked at.
      refuseBusy(user, find(user, id), "移动对话");
      threads.update(user, id, { project: projectOf(user, projectId) });
    },
  };
}
