/**
 * Shows how saving stands: an error becomes a button that calls `onRetry`, while the other states
 * share one status line that keeps its height when idle leaves it empty.
 */
export interface SaveStatusProps {
  state: "idle" | "saving" | "saved" | "error";
  onRetry?: () => void;
}

export function SaveStatus({ state, onRetry }: SaveStatusProps) {
  if (state === "error")
    return (
      <button
        type="button"
        onClick={onRetry}
        className="relative text-danger underline after:absolute after:-inset-x-3 after:-inset-y-3"
      >
        保存失败，点击重试
      </button>
    );
  const text = { idle: "", saving: "保存中…", saved: "已保存" }[state];
  return (
    <p role="status" className="h-5 text-faint">
      {text}
    </p>
  );
}
