import type { HarnessApproval, HarnessRun } from "common/agent-runs";
import type { CloudNoteOption } from "common/cloud-notes";
import type { QuickNote } from "common/notes";
import type { TodoActivity, TodoAttachment } from "common/tasks";
import { createStore } from "zustand/vanilla";
import { api, fresh } from "@/core/api";

/** What belongs to a task beside its own fields. */
export interface SideListRecords {
  attachments: TodoAttachment[];
  activity: TodoActivity[];
  runs: HarnessRun[];
  /** Those that wait for the user, of all tasks. */
  approvals: HarnessApproval[];
  cloudNotes: CloudNoteOption[];
  quickNotes: QuickNote[];
}

type ListName = keyof SideListRecords;

const LOADS: { [Name in ListName]: (todoId: number) => Promise<SideListRecords[Name]> } = {
  attachments: api.todos.attachments,
  activity: api.todos.activity,
  runs: api.ai.listHarnessRuns,
  approvals: () => api.ai.listHarnessApprovals(),
  cloudNotes: (todoId) => api.cloudNotes.linkedNotes("todo", todoId),
  quickNotes: api.todos.quickNotes,
};
const ALL = Object.keys(LOADS) as ListName[];

/** The lists of one task. Those of another task are others, so that no late answer lands on the wrong one. */
export function createSideLists(currentId: () => number) {
  const store = createStore<SideListRecords>(() => ({
    attachments: [],
    activity: [],
    runs: [],
    approvals: [],
    cloudNotes: [],
    quickNotes: [],
  }));
  const asked = new Map<ListName, number>();
  const shown = new Map<ListName, number>();
  let countsSeen = "";

  const isUnderWay = (name: ListName) => (asked.get(name) ?? 0) > (shown.get(name) ?? 0);

  async function loadOne(name: ListName) {
    const turn = (asked.get(name) ?? 0) + 1;
    asked.set(name, turn);
    const records = await LOADS[name](currentId());
    if (turn <= (shown.get(name) ?? 0)) return;
    shown.set(name, turn);
    store.setState({ [name]: records });
    if (name === "runs") await findNewApprovals();
  }

  /** The approvals come from a cache that may be older than the runs, which tell how many there are. */
  async function findNewApprovals() {
    const { runs, approvals } = store.getState();
    const counts = JSON.stringify(runs.map((run) => [run.id, run.pending_approval_count ?? 0]));
    const isComplete = runs.every(
      ({ id, pending_approval_count = 0 }) =>
        approvals.filter(({ run_id }) => run_id === id).length === pending_approval_count,
    );
    if (counts === countsSeen || isComplete) return;
    await fresh(() => loadOne("approvals"));
    countsSeen = counts;
  }

  /** Reads lists again, by default all. Each shows as soon as it is there. Rejects when one fails. */
  const load = async (...names: ListName[]) => {
    await Promise.all((names.length > 0 ? names : ALL).map(loadOne));
  };

  return {
    getState: store.getState,
    getInitialState: store.getInitialState,
    subscribe: store.subscribe,
    load,
    /** Shows at once what was just done to a list. */
    change<Name extends ListName>(
      name: Name,
      next: (records: SideListRecords[Name]) => SideListRecords[Name],
    ) {
      const mayMissIt = isUnderWay(name);
      shown.set(name, asked.get(name) ?? 0);
      store.setState(({ [name]: records }) => ({ [name]: next(records) }));
      if (mayMissIt) load(name).catch(() => {});
    },
  };
}

/** Puts a record first, once. */
export const withFirst = <Entity extends { id: number }>(records: Entity[], first: Entity) =>
  records.some(({ id }) => id === first.id) ? records : [first, ...records];
