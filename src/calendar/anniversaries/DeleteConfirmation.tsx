import { useId } from "react";
import { Button, Modal } from "@/core/ui";

interface ConfirmationProps {
  title: string;
  isBusy: boolean;
  close(): void;
  confirm(): void;
}

export function DeleteConfirmation({ title, isBusy, close, confirm }: ConfirmationProps) {
  const id = useId();
  return (
    <Modal
      role="alertdialog"
      aria-labelledby={id}
      aria-describedby={`${id}-text`}
      onEscape={() => !isBusy && close()}
      overlayClassName="items-center justify-center bg-backdrop p-4"
      className="w-full max-w-sm gap-2 rounded-xl bg-raised p-5"
    >
      <h2 id={id} className="font-semibold text-lg">
        删除纪念日？
      </h2>
      <p id={`${id}-text`} className="wrap-anywhere text-muted">
        「{title}」和它的提醒将被删除。
      </p>
      <div className="mt-2 flex justify-end gap-2">
        <Button disabled={isBusy} onClick={close}>
          取消
        </Button>
        <Button kind="danger" disabled={isBusy} onClick={confirm}>
          {isBusy ? "删除中…" : "确认删除"}
        </Button>
      </div>
    </Modal>
  );
}
