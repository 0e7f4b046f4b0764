/*
 * Dresses Radix's modal dialog in two shapes, a centred dialog and a sheet at one side. Both
 * contents go through `Layer`, which adds the portal, the overlay, the return of the focus and the
 * close button, so a change there reaches both. The roots are Radix's own and hold the open state.
 */
import { X } from "lucide-react";
import { Dialog as Modal } from "radix-ui";
import type { ComponentProps } from "react";
import { classes } from "@/core/ui/classes";
import { useFocusBack } from "@/core/ui/modal-focus";
import { messages } from "../../locales";
import { IconButton } from "./Button";
import { unlessComposing } from "./layers";
import { styled } from "./styled";

export const Dialog = Modal.Root;
export const DialogTrigger = Modal.Trigger;
export const DialogClose = Modal.Close;
export const DialogTitle = styled(Modal.Title, "mail-dialog-title");
export const DialogDescription = styled(Modal.Description, "mail-dialog-description");
export const DialogFooter = styled("div", "mail-dialog-footer");

type ContentProps = ComponentProps<typeof Modal.Content> & { hideClose?: boolean };

/** Radix gives the focus back to a trigger alone, and most dialogs have none. */
function FocusBack() {
  // A component of its own because Radix mounts the content's children only while the dialog is
  // open. Called in `Layer`, the hook could run while the dialog is still closed.
  useFocusBack();
  return null;
}

/**
 * `onEscapeKeyDown` is taken out of the rest so that it reaches Radix only in its wrapped form. An
 * Escape pressed while composing text is then prevented, and the dialog stays open.
 */
function Layer({ hideClose, children, onEscapeKeyDown, ...rest }: ContentProps) {
  return (
    <Modal.Portal>
      <Modal.Overlay className="mail-overlay" />
      <Modal.Content data-modal {...rest} onEscapeKeyDown={unlessComposing(onEscapeKeyDown)}>
        <FocusBack />
        {children}
        {!hideClose && (
          <Modal.Close asChild>
            <IconButton label={messages["common.actions.close"]()} className="absolute top-3 right-3">
              <X />
            </IconButton>
          </Modal.Close>
        )}
      </Modal.Content>
    </Modal.Portal>
  );
}

export const DialogContent = styled(Layer, "mail-dialog");

export const Sheet = Modal.Root;
export const SheetTitle = DialogTitle;
export const SheetDescription = DialogDescription;

type SheetProps = ContentProps & { side?: "top" | "bottom" | "left" | "right" };

/**
 * The side is passed on as a data attribute for the styles to place the sheet. It goes through
 * `Layer` directly, since `DialogContent` would add the dialog's class as well.
 */
export const SheetContent = ({ side = "right", className, ...rest }: SheetProps) => (
  <Layer {...rest} data-side={side} className={classes("mail-sheet", className)} />
);
