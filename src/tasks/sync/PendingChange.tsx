/*
 * Shows one queued change with its title, the reason it waits, the fields in conflict and the
 * buttons to settle it. Everything about its condition is looked up in the task store by the
 * change's key, and the buttons call back into that store. They share one busy flag, so the two
 * that settle a conflict are disabled while an action runs.
 */
import { useAction } from "@/core/async";
import { Button } from "@/core/ui";
import type { TodoOfflineOp } from "../state/offline-ops";
import { useTasks, useTasksStore } from "../state/TasksProvider";
import { differencesBetween } from "./differences";

const KINDS = { create: "新增", update: "修改", delete: "删除" };

/** One change that waits, why it does, and what the user can do about it. */
export function PendingChange({ op }: { op: TodoOfflineOp }) {
  const store = useTasksStore();
  const error = useTasks((state) => state.offlineErrors.get(op.key));
  const isBlocked = useTasks((state) => state.blockedOpKeys.has(op.key));
  // Undefined when the store holds no server task for this change; the differences then list all
  // that the change says.
  const current = useTasks((state) => state.conflictingTodos.get(op.key));
  // A task missing from the state falls back to the title kept in the change, then to its number,
  // as in "任务 #42".
  const title = useTasks((state) =>
    op.kind === "create"
      ? op.data.title
      : (state.todosById.get(op.todoId)?.title ?? op.title ?? `任务 #${op.todoId}`),
  );
  const lists = useTasks((state) => state.lists);
  // A blocked subtask can be applied from here like a blocked update. Other blocked creations, and
  // deletions, offer only the server's version or another try.
  const isSubtask = op.kind === "create" && !!op.data.parent_id;
  // A dropped creation is labelled as a deletion below.
  const isDropped = op.kind === "create" && op.isDropped;
  const { run, isBusy: busy } = useAction();
  // What was written into a new task since it was added goes with it when it is given up.
  const atStake = op.kind === "create" ? op.edits : op.kind === "update" ? op.data : undefined;
  // A deletion has nothing at stake, so it lists no differences even when blocked.
  const differences = isBlocked && atStake ? differencesBetween(atStake, current, lists) : [];

  return (
    <li className="border-line border-t px-3 py-2.5 max-md:px-0">
      <p className="wrap-anywhere text-ink text-sm">
        <span className="text-muted">{KINDS[isDropped ? "delete" : op.kind]}：</span>
        {title}
      </p>
      <p className={isBlocked ? "text-danger text-xs" : "text-muted text-xs"}>
        {error ?? (navigator.onLine ? "等待重试" : "设备未联网")}
      </p>
      {differences.map(({ name, here, there }) => (
        <dl
          key={name}
          className="mt-2 grid grid-cols-[auto_1fr] gap-x-2 gap-y-1 border-line border-l-2 pl-2.5 text-sm"
        >
          <Version place={`本机${name}`} text={here} />
          {there && <Version place={`云端${name}`} text={there} />}
        </dl>
      ))}
      <div className="mt-2 flex flex-wrap gap-1.5">
        {isBlocked && (op.kind === "update" || isSubtask) && (
          <Button size="sm" disabled={busy} onClick={() => run(() => store.applyLocalChange(op))}>
            使用本机修改
          </Button>
        )}
        {isBlocked && (
          <Button size="sm" disabled={busy} onClick={() => run(() => store.keepServerVersion(op))}>
            保留云端版本
          </Button>
        )}
        <Button kind="quiet" size="sm" busy={busy} onClick={() => run(() => store.flushOfflineQueue(true))}>
          重试
        </Button>
      </div>
    </li>
  );
}

/**
 * Long text scrolls after five lines, which keeps the buttons within reach.
 */
const Version = ({ place, text }: { place: string; text: string }) => (
  <>
    <dt className="text-muted">{place}</dt>
    <dd className="wrap-anywhere max-h-[5lh] select-text overflow-y-auto whitespace-pre-line text-ink">
      {text}
    </dd>
  </>
);
