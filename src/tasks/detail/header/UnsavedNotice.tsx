import { Notice } from "@/core/ui";
import { useDraft, useOpenTask } from "../panel/OpenTaskContext";

/** Beside the list a task says nothing about saving, unless it fails. */
export function UnsavedNotice() {
  const { draft } = useOpenTask().task;
  const isFailed = useDraft(({ saveState }) => saveState === "error");
  if (!isFailed) return null;
  return (
    <Notice tone="danger" className="rounded-none px-5" onRetry={() => draft.flush()}>
      修改尚未保存
    </Notice>
  );
}
