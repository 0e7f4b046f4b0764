import { Button, Notice } from "@/core/ui";

export const FailureLine = ({ message, onRetry }: { message: string; onRetry(): void }) => (
  <Notice
    tone="danger"
    className="my-3"
    action={
      <Button size="sm" onClick={onRetry}>
        重试
      </Button>
    }
  >
    {message}
  </Notice>
);
