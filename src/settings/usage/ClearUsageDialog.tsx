import { Button, LAYERS, MobileSheet, Notice } from "@/core/ui";

interface ClearUsageDialogProps {
  busy: boolean;
  /** Of the last try: the page's own alert lies behind the backdrop. */
  error: string;
  onCancel(): void;
  onConfirm(): void;
}

export const ClearUsageDialog = ({ busy, error, onCancel, onConfirm }: ClearUsageDialogProps) => (
  <MobileSheet
    role="alertdialog"
    title="清除所有使用记录？"
    closeLabel="关闭确认"
    desktopDialog
    priority={LAYERS.question.priority}
    busy={busy}
    onClose={() => busy || onCancel()}
  >
    <div className="flex flex-col gap-4">
      <p className="text-muted">
        将清除当前账号的全部使用记录和分析依据，不能恢复。待办、笔记等业务内容会保留，记录开关保持当前状态。
      </p>
      {error && <Notice tone="danger">{error}</Notice>}
      <div className="flex justify-end gap-2">
        <Button disabled={busy} onClick={onCancel}>
          取消
        </Button>
        <Button kind="danger" busy={busy} onClick={onConfirm}>
          确认清除
        </Button>
      </div>
    </div>
  </MobileSheet>
);
