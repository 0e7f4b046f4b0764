/*
 * Gives a label's row a context menu that deletes the label after a question. The menu item opens
 * the dialog, its confirming button starts the removal, and a toast tells how that ends. A deleted
 * label is also taken out of the current filter.
 */
import { useQueryClient } from "@tanstack/react-query";
import { Trash2 } from "lucide-react";
import { type ReactElement, useState } from "react";
import { toast } from "sonner";
import { labelsByAccountQueryKey, useLabelsParam } from "../../core/data/labels";
import { Button } from "../../core/kit/Button";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from "../../core/kit/dialog";
import { ContextMenu, useAfterMenu } from "../../core/kit/menus";
import { rpcClient } from "../../core/rpc";
import { messages } from "../../locales";

interface DeleteLabelButtonProps {
  /** Opens the menu. */
  children: ReactElement;
  labelId: string;
  /**
   * Names the account for the deletion and for the list to be reloaded; both must mean the same
   * one.
   */
  connectionId: string;
}

export function DeleteLabelButton({ children, labelId, connectionId }: DeleteLabelButtonProps) {
  const queryClient = useQueryClient();
  const { labels, setLabels } = useLabelsParam();
  // Held outside the menu, since the dialog has to outlive the menu that opens it.
  const [isAsking, setAsking] = useState(false);
  // The two work as a pair: the menu that uses afterMenu must also be given onCloseAutoFocus.
  const { afterMenu, onCloseAutoFocus } = useAfterMenu();

  // Nothing is caught here, so that toast.promise sees the rejection. A failed deletion skips the
  // change of the filter, but the list is loaded anew either way.
  async function remove() {
    try {
      await rpcClient.labels.delete.mutate({ id: labelId, connectionId });
      // Else the list would stay empty, filtered by something that nothing shows.
      if (labels.includes(labelId)) setLabels(labels.filter((id) => id !== labelId));
    } finally {
      // Not awaited: the toast reports the deletion without waiting for the list.
      queryClient.invalidateQueries({ queryKey: labelsByAccountQueryKey(connectionId) });
    }
  }

  // The same click closes the dialog through DialogClose, so the toast is the only place where a
  // failure shows. Another try starts from the menu.
  const confirm = () =>
    toast.promise(remove(), {
      success: messages["common.labels.deleteLabelSuccess"](),
      error: "Error deleting label",
    });

  return (
    <>
      <ContextMenu.Root modal={false}>
        <ContextMenu.Trigger asChild>{children}</ContextMenu.Trigger>
        <ContextMenu.Content onCloseAutoFocus={onCloseAutoFocus}>
          <ContextMenu.Item className="text-danger" onSelect={() => afterMenu(() => setAsking(true))}>
            <Trash2 />
            {messages["common.labels.deleteLabel"]()}
          </ContextMenu.Item>
        </ContextMenu.Content>
      </ContextMenu.Root>
      <Dialog open={isAsking} onOpenChange={setAsking}>
        <DialogContent>
          <DialogTitle>{messages["common.labels.deleteLabelConfirm"]()}</DialogTitle>
          <DialogDescription>{messages["common.labels.deleteLabelConfirmDescription"]()}</DialogDescription>
          <DialogFooter>
            <DialogClose asChild>
              <Button variant="outline" size="sm">
                {messages["common.labels.deleteLabelConfirmCancel"]()}
              </Button>
            </DialogClose>
            <DialogClose asChild>
              <Button variant="destructive" size="sm" onClick={confirm}>
                {messages["common.labels.deleteLabelConfirmDelete"]()}
              </Button>
            </DialogClose>
          </DialogFooter>
        </DialogContent>
      </Dialog>
    </>
  );
}
