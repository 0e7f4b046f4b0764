/*
 * Lets a card change its quadrant from a menu, and carries the keyboard focus along. The move
 * takes the card out of one panel and mounts it in another, so the button that was pressed is
 * gone. The task's id therefore waits in the store as `followedTodoId`, and the flag that mounts
 * with that id takes the focus.
 */
import type { Todo } from "common/tasks";
import { Flag } from "lucide-react";
import { type RefObject, useEffect, useRef, useState } from "react";
import { Menu, MenuItem, MobileSheet, useIsMobile } from "@/core/ui";
import type { Matrix } from "./matrix-store";
import { MATRIX_QUADRANTS } from "./quadrant-tasks";

interface FlagMenuProps {
  todo: Todo;
  matrix: Matrix;
}

/** The flag in the quadrant's colour. Pressed, it offers the other quadrants: not everyone can drag. */
export function FlagMenu({ todo, matrix }: FlagMenuProps) {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);

  // Runs when the flag mounts, which is when a moved card appears in its new panel. The mark is
  // cleared at once, so that it is used a single time.
  useEffect(() => {
    if (matrix.getState().followedTodoId !== todo.id) return;
    matrix.setState({ followedTodoId: null });
    button.current?.focus();
  }, [matrix, todo.id]);

  return (
    <>
      <button
        ref={button}
        type="button"
        className="quadrant-flag"
        title="移动到其他象限"
        aria-label={`移动到其他象限：${todo.title}`}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Flag size={14} aria-hidden="true" />
      </button>
      {isOpen && <Quadrants todo={todo} matrix={matrix} anchor={button} onClose={() => setOpen(false)} />}
    </>
  );
}

interface QuadrantsProps extends FlagMenuProps {
  anchor: RefObject<HTMLButtonElement | null>;
  onClose(): void;
}

function Quadrants({ todo, matrix, anchor, onClose }: QuadrantsProps) {
  const isPhone = useIsMobile();
  // Built like the quadrants' keys: high importance and low urgency give "high-low", and that item
  // is the checked one.
  const current = `${todo.importance}-${todo.urgency}`;
  const items = MATRIX_QUADRANTS.map(({ key, title, color, icon: Icon }) => (
    <MenuItem
      key={key}
      icon={<Icon size={16} style={{ color }} />}
      checked={key === current}
      onSelect={() => {
        onClose();
        if (key === current) return;
        // Must come before the move. The move shows the card in its new place at once, and the
        // flag there looks for this mark as it mounts.
        matrix.setState({ followedTodoId: todo.id });
        matrix.moveTodo(todo.id, key);
        // A card too far down to be drawn now must not take the focus when it is scrolled to.
        requestAnimationFrame(() => matrix.setState({ followedTodoId: null }));
      }}
    >
      {title}
    </MenuItem>
  ));
  return isPhone ? (
    <MobileSheet title={todo.title} bottomSheet onClose={onClose}>
      <div role="menu" aria-label="移动到其他象限" className="-mx-2">
        {items}
      </div>
    </MobileSheet>
  ) : (
    <Menu anchor={anchor} align="end" label="移动到其他象限" onClose={onClose}>
      {items}
    </Menu>
  );
}
