import { CloudOff } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "./Button";
import { Spinner } from "./Spinner";

function Centred({ children }: { children: ReactNode }) {
  return (
    <div className="flex h-full min-h-40 flex-col items-center justify-center gap-2 px-6 py-10 text-center">
      {children}
    </div>
  );
}

export function LoadingState({ label = "加载中…" }: { label?: string }) {
  return (
    <Centred>
      <span className="text-faint">
        <Spinner label={label} />
      </span>
      <p aria-hidden="true" className="text-faint text-sm">
        {label}
      </p>
    </Centred>
  );
}

interface EmptyStateProps {
  icon?: ReactNode;
  title: string;
  /** What to do next. */
  children?: ReactNode;
  action?: ReactNode;
}

export function EmptyState({ icon, title, children, action }: EmptyStateProps) {
  return (
    <Centred>
      {icon && <span className="mb-1 text-faint">{icon}</span>}
      <p className="font-medium text-ink text-lg">{title}</p>
      {children && <div className="max-w-sm text-muted text-sm">{children}</div>}
      {action && <div className="mt-2">{action}</div>}
    </Centred>
  );
}

interface FailedStateProps {
  title?: string;
  message: string;
  retryLabel?: string;
  onRetry?: () => void;
}

export function FailedState({
  title = "没有加载出来",
  message,
  retryLabel = "重试",
  onRetry,
}: FailedStateProps) {
  return (
    <div role="alert" className="h-full">
      <EmptyState
        icon={<CloudOff size={28} strokeWidth={1.5} />}
        title={title}
        action={onRetry && <Button onClick={onRetry}>{retryLabel}</Button>}
      >
        {message}
      </EmptyState>
    </div>
  );
}
