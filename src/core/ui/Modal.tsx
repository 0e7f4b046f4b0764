import { type ComponentProps, type ReactNode, type RefObject, useEffect, useRef } from "react";
import { createPortal } from "react-dom";
import { classes } from "./classes";
import { useBackDismiss } from "./dismissal";
import { LAYERS, type Layer } from "./layers";
import { returnFocus, useModalFocus } from "./modal-focus";

/** What is not named here goes to the dialog's element, which needs `aria-label` or `aria-labelledby`. */
export interface ModalProps extends Omit<ComponentProps<"div">, "ref"> {
  /** For the backdrop, Escape and the back action. Without it there is no backdrop, and closing is up to the content. */
  onClose?(): void;
  /** Takes the place of `onClose` for Escape and the back action. */
  onEscape?(): void;
  layer?: Layer;
  /** Another rank for Escape than that of its layer. */
  priority?: number;
  /** Has the focus first, unless the content takes it: the first text field or an element. Else the first button. */
  startAt?: "field" | RefObject<HTMLElement | null>;
  /** Places the dialog: the overlay is a flex row as large as what the keyboard leaves of the window. */
  overlayClassName?: string;
  backdrop?: ComponentProps<"button">;
  /** Stands before the dialog and outside it, such as a handle for its width. */
  beside?: ReactNode;
  ref?: RefObject<HTMLDivElement | null>;
}

/** The bare frame of all that covers the page: backdrop, focus and closing. For a dialog with a title see MobileSheet. */
export function Modal(props: ModalProps) {
  const { onClose, onEscape = onClose, layer = LAYERS.sheet, priority = layer.priority, ...look } = props;
  const { startAt, overlayClassName, backdrop, beside, className, ref, ...rest } = look;
  const ownRef = useRef<HTMLDivElement>(null);
  const dialog = ref ?? ownRef;
  const start = typeof startAt === "object" ? startAt : undefined;
  const beforePress = useRef<Element>(null);
  useBackDismiss(onEscape !== undefined, () => onEscape?.(), priority);
  useEffect(() => {
    if (!dialog.current?.contains(document.activeElement)) start?.current?.focus({ preventScroll: true });
  }, [dialog, start]);
  useModalFocus(dialog, startAt === "field");

  return createPortal(
    <div className={classes("kit-overlay", overlayClassName)} style={{ zIndex: layer.zIndex }}>
      {onClose && (
        <button
          type="button"
          tabIndex={-1}
          aria-hidden
          // The second half of a double click on what opened the dialog neither closes it nor takes its focus.
          onMouseDown={(event) => {
            beforePress.current = document.activeElement;
            if (event.detail > 1) event.preventDefault();
          }}
          onClick={({ detail, currentTarget }) => {
            if (detail > 1) return;
            onClose();
            returnFocus(currentTarget, beforePress.current);
          }}
          {...backdrop}
          className={classes("kit-backdrop", backdrop?.className)}
        />
      )}
      {beside}
      <div
        ref={dialog}
        data-modal
        role="dialog"
        aria-modal
        tabIndex={-1}
        {...rest}
        className={classes("kit-modal", className)}
      />
    </div>,
    document.body,
  );
}
