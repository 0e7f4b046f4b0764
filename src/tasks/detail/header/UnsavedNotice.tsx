import { useDraft, useOpenTask } from "../panel/OpenTaskContext";

/** Beside the list a task says nothing about saving, unless it fails. */
export function UnsavedNotice() {
  const { draft } = useOpenTask().task;
  const isFailed = useDraft(({ saveState }) => saveState === "error");
  if (!isFailed) return null;
  return (
    <p
      role="alert"
      className="flex items-center justify-between bg-danger-soft px-5 py-1 text-danger text-sm"
    >
      修改尚未保存
      <button
        type="button"
        onClick={() => draft.flush()}
        className="-mr-2 h-7 rounded-md px-2 font-medium hover:bg-ink/6 active:bg-ink/10"
      >
        重试
      </button>
    </p>
  );
}
