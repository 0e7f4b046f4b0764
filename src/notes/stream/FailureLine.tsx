import { Button } from "@/core/ui";

export const FailureLine = ({ message, onRetry }: { message: string; onRetry(): void }) => (
  <div
    role="alert"
    className="my-3 flex items-center justify-between gap-3 rounded-lg bg-danger-soft py-1.5 pr-1.5 pl-4 text-danger text-sm"
  >
    {message}
    <Button kind="danger" size="sm" onClick={onRetry}>
      重试
    </Button>
  </div>
);
