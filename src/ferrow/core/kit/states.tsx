import { CloudOff } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "./Button";

const CENTRED = "flex size-full flex-col items-center justify-center gap-3 p-6 text-center text-muted";

/** Shows only when the wait is long enough to be noticed. */
export const Waiting = ({ children }: { children: ReactNode }) => (
  <p role="status" className={`${CENTRED} transition-opacity delay-200 starting:opacity-0`}>
    {children}
  </p>
);

/** In place of a page or a dialog whose code is on its way. */
export const CODE_ON_ITS_WAY = <Waiting>加载中…</Waiting>;

interface FailedProps {
  children: ReactNode;
  onRetry?(): void;
  /** What the button says. */
  retry?: string;
}

export const Failed = ({ children, onRetry, retry = "重试" }: FailedProps) => (
  <div role="alert" className={CENTRED}>
    <CloudOff className="size-7 text-faint" strokeWidth={1.5} />
    <p>{children}</p>
    {onRetry && (
      <Button variant="outline" size="xs" onClick={() => onRetry()}>
        {retry}
      </Button>
    )}
  </div>
);
