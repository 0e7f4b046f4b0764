/*
 * Shows the deleted tasks of the store in a dialog, where each can be restored or erased and all
 * can be cleared at once. The buttons call the store, and the list is drawn from what the store
 * then holds. With no tasks to show, the load state decides which message takes their place.
 */
import type { Todo } from "common/tasks";
import { Flag, Trash2 } from "lucide-react";
import { useAction } from "@/core/async";
import {
  Button,
  EmptyState,
  FailedState,
  LAYERS,
  LoadingState,
  MobileSheet,
  useBackDismiss,
  useIsMobile,
} from "@/core/ui";
import { firstClickOnly } from "../list/firstClickOnly";
import { quadrantStyle } from "../rules/quadrants";
import { useTasks, useTasksStore } from "../state/TasksProvider";

export default function TrashDialog() {
  const store = useTasksStore();
  const todos = useTasks((state) => state.trashTodos);
  // This busy state belongs to clearing everything; each row has its own for its two buttons.
  const { run, isBusy } = useAction();
  // Closing flips the same flag by which the dialog is mounted, so it leaves the tree with it.
  const close = () => store.setState({ trashOpen: false });
  // A stray Escape in the middle of clearing up closes nothing; the back action of a phone does.
  useBackDismiss(!useIsMobile(), () => {}, LAYERS.sheet.priority + 1);

  return (
    <MobileSheet title="回收站" desktopDialog bottomSheet onClose={close}>
      {/* Of one height whatever it holds, so that no button moves under the pointer. */}
      <div className="-mx-5 h-[min(22rem,50dvh)] overflow-y-auto px-5">
        {todos.length > 0 ? (
          <ul>
            {todos.map((todo) => (
              <TrashedTask key={todo.id} todo={todo} />
            ))}
          </ul>
        ) : (
          <NothingThere />
        )}
      </div>
      <footer className="-mx-5 -mb-5 flex justify-between border-line border-t px-5 py-3">
        {todos.length > 0 && (
          <Button kind="danger" busy={isBusy} onClick={() => run(store.emptyTrash)}>
            清空
          </Button>
        )}
        <Button className="ml-auto" onClick={close}>
          关闭
        </Button>
      </footer>
    </MobileSheet>
  );
}

/**
 * Drawn just while the list is empty, so tasks already held stay in sight during another load. A
 * state other than "loading" or "failed" counts as an empty trash.
 */
function NothingThere() {
  const store = useTasksStore();
  const state = useTasks(({ trashState }) => trashState);
  if (state === "loading") return <LoadingState label="正在载入回收站…" />;
  // The method is handed over without its store, as is `emptyTrash` above, so both have to work
  // without `this`.
  if (state === "failed") return <FailedState message="请检查网络后重试" onRetry={store.openTrash} />;
  return <EmptyState icon={<Trash2 size={28} strokeWidth={1.5} />} title="回收站是空的" />;
}

function TrashedTask({ todo }: { todo: Todo }) {
  const store = useTasksStore();
  // Shared by both buttons, so that a task being restored can't be erased meanwhile, nor the other
  // way round.
  const { run, isBusy } = useAction();
  // The flag's colour alone would tell a screen reader nothing, so the label goes with it as the
  // icon's name.
  const { label, color } = quadrantStyle(todo.importance, todo.urgency);
  return (
    <li className="flex min-h-11 items-center gap-2 border-line border-b last:border-b-0">
      <Flag size={14} role="img" aria-label={label} style={{ color }} className="shrink-0" />
      <span className="min-w-0 flex-1 truncate" title={todo.title}>
        {todo.title}
      </span>
      <Button
        kind="quiet"
        size="sm"
        disabled={isBusy}
        onClick={firstClickOnly(() => run(() => store.restoreTodo(todo)))}
      >
        恢复
      </Button>
      <Button
        kind="danger"
        size="sm"
        disabled={isBusy}
        onClick={firstClickOnly(() => run(() => store.eraseTodo(todo)))}
      >
        永久删除
      </Button>
    </li>
  );
}
