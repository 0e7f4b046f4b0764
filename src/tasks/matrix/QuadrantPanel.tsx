/*
 * Draws one quadrant with its open tasks and, folded away below them, its completed ones, and
 * takes the cards that are dropped on it. A drop reads the task's id from the drag data and hands
 * it with the quadrant's key to the store. The store changes the task, and the page then passes
 * new lists to the panels, so no card is moved by hand here.
 */
import type { Todo } from "common/tasks";
import { ChevronDown } from "lucide-react";
import { type CSSProperties, useState } from "react";
import { useStore } from "zustand";
import { Paged } from "@/core/ui";
import { leaves } from "../drag/carrying";
import { showUnfolded } from "../list/showUnfolded";
import type { Matrix } from "./matrix-store";
import { QuadrantCard } from "./QuadrantCard";
import type { MatrixQuadrant, QuadrantTasks } from "./quadrant-tasks";

interface QuadrantPanelProps {
  quadrant: MatrixQuadrant;
  tasks: QuadrantTasks;
  matrix: Matrix;
  /** The local day, by which dates are named and fall overdue. */
  today: string;
}

/** One quadrant. A task dropped anywhere on it belongs to it. */
export function QuadrantPanel({ quadrant, tasks, matrix, today }: QuadrantPanelProps) {
  const { key, title, subtitle, color, icon: Icon } = quadrant;
  const { open, completed } = tasks;
  // Follows the drag across this panel alone, whereas the store's `draggedTodoId` tells all panels
  // that a card is on its way.
  const [isOver, setOver] = useState(false);
  const [isUnfolded, setUnfolded] = useState(false);

  return (
    <section
      aria-label={title}
      className="quadrant"
      data-over={isOver || undefined}
      style={{ "--quadrant": color, gridArea: key } as CSSProperties}
      onDragOver={(event) => {
        // Without this the browser refuses the drop, and onDrop would not be called.
        event.preventDefault();
        event.dataTransfer.dropEffect = "move";
        setOver(true);
      }}
      onDragLeave={(event) => leaves(event) && setOver(false)}
      onDrop={(event) => {
        // Keeps the browser from doing something of its own with the dropped text.
        event.preventDefault();
        setOver(false);
        // Text from elsewhere that is no number becomes NaN, which equals no id, and the store
        // then does nothing. It also does nothing for a card dropped on the quadrant it came from.
        matrix.moveTodo(Number(event.dataTransfer.getData("text/plain")), key);
      }}
    >
      <header className="quadrant-heading">
        <Icon size={16} aria-hidden="true" className="quadrant-ink shrink-0" />
        <div className="flex min-w-0 items-baseline gap-2 max-md:flex-col max-md:gap-0">
          <h2 className="quadrant-title max-w-full truncate font-semibold max-md:text-sm">{title}</h2>
          <span className="truncate text-muted text-xs">{subtitle}</span>
        </div>
        <span className="ml-auto text-muted text-sm tabular-nums">{open.length}</span>
      </header>
      <div data-scroller className="quadrant-body">
        {open.length + completed.length === 0 && <NoTasks matrix={matrix} />}
        <Cards todos={open} matrix={matrix} today={today} />
        {completed.length > 0 && (
          <button
            type="button"
            aria-expanded={isUnfolded}
            className="quadrant-completed"
            onClick={({ currentTarget }) => {
              // `isUnfolded` keeps its old value throughout this handler, so the next line runs
              // when the tasks are being unfolded. Their list is not in the page yet, which is why
              // it is looked up in a callback.
              setUnfolded(!isUnfolded);
              if (!isUnfolded) showUnfolded(() => currentTarget.nextElementSibling?.firstElementChild);
            }}
          >
            <ChevronDown size={14} aria-hidden="true" className={isUnfolded ? "" : "-rotate-90"} />
            已完成 ({completed.length})<span className="ml-auto">{isUnfolded ? "收起" : "展开"}</span>
          </button>
        )}
        {isUnfolded && <Cards todos={completed} matrix={matrix} today={today} />}
      </div>
    </section>
  );
}

function NoTasks({ matrix }: { matrix: Matrix }) {
  // True in each empty quadrant as soon as any card is dragged, so that all of them offer
  // themselves as a target.
  const isDragging = useStore(matrix, (state) => state.draggedTodoId !== null);
  return <p className="quadrant-empty">{isDragging ? "拖放到这里" : "暂无任务"}</p>;
}

/**
 * Without tasks there is no empty list element. The remaining props go to the cards unchanged, so
 * that their memo can hold.
 */
const Cards = ({ todos, ...props }: { todos: Todo[]; matrix: Matrix; today: string }) =>
  todos.length > 0 && (
    <Paged items={todos}>
      {(shown) => (
        <ul className="quadrant-cards">
          {shown.map((todo) => (
            <QuadrantCard key={todo.id} todo={todo} {...props} />
          ))}
        </ul>
      )}
    </Paged>
  );
