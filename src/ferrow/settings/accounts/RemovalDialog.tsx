/*
 * Asks for confirmation before a mailbox is removed, and is open for as long as the parent renders
 * it.
 */
import { Button } from "../../core/kit/Button";
import { Dialog, DialogContent, DialogDescription, DialogFooter, DialogTitle } from "../../core/kit/dialog";

interface RemovalDialogProps {
  email: string;
  isRunning: boolean;
  onConfirm(): void;
  onCancel(): void;
}

/**
 * As the dialog is always open, a change can only be a wish to close, so its value is not read.
 * During a removal the wish is ignored, and the dialog stays until the outcome is known.
 */
export const RemovalDialog = ({ email, isRunning, onConfirm, onCancel }: RemovalDialogProps) => (
  <Dialog open onOpenChange={() => isRunning || onCancel()}>
    <DialogContent hideClose>
      <DialogTitle>移除这个邮箱？</DialogTitle>
      <DialogDescription className="wrap-anywhere">
        {email} 将不再显示在本应用中。邮箱服务器上的邮件不会被删除。
      </DialogDescription>
      <DialogFooter className="mail-account-confirm">
        <Button variant="outline" size="sm" disabled={isRunning} onClick={onCancel}>
          取消
        </Button>
        <Button variant="destructive" size="sm" disabled={isRunning} onClick={onConfirm}>
          {isRunning ? "正在移除…" : "确认移除"}
        </Button>
      </DialogFooter>
    </DialogContent>
  </Dialog>
);
