import { Button } from "../../core/kit/Button";

interface ThreadLoadErrorProps {
  unavailable?: boolean;
  message?: string;
  onRetry(): void;
}

export const ThreadLoadError = ({ unavailable, message, onRetry }: ThreadLoadErrorProps) => (
  <div role="alert" className="flex min-h-16 items-center justify-center gap-3 px-4 text-muted text-sm">
    {message || (unavailable ? "这封邮件暂时不可用，请稍后重试" : "邮件加载失败，请重试")}
    <Button variant="outline" size="sm" className="min-h-11" onClick={() => onRetry()}>
      重试
    </Button>
  </div>
);
