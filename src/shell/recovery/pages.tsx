/*
 * Provides the two full-height pages of recovery: one while a reload is under way or waits for the
 * network, one when the user has to decide. Both fill the same centred layout and hold no state,
 * so what a button does is up to the caller's callbacks.
 */
import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { Button, Spinner } from "@/core/ui";

interface NoticeProps {
  role: "status" | "alert";
  icon: ReactNode;
  title: string;
  text: string;
  children?: ReactNode;
}

/**
 * The automatic margins centre the content while there is room and shrink to nothing when it is
 * taller than the page, so its top can still be scrolled to.
 */
const Notice = ({ role, icon, title, text, children }: NoticeProps) => (
  <div role={role} className="flex h-full flex-col items-center overflow-y-auto p-6 text-center">
    <div className="my-auto flex max-w-md flex-col items-center">
      {icon}
      <h1 className="mt-3 font-semibold text-xl">{title}</h1>
      <p className="mt-1 text-balance text-muted">{text}</p>
      {children}
    </div>
  </div>
);

/**
 * `waiting` changes only the text. The reload itself has to be started elsewhere.
 */
export const RecoveringPage = ({ waiting }: { waiting?: boolean }) => (
  <Notice
    role="status"
    icon={
      <span aria-hidden className="text-accent">
        <Spinner size={24} />
      </span>
    }
    title="正在恢复页面"
    text={waiting ? "网络恢复后会自动重新载入…" : "正在重新载入最新版本…"}
  />
);

/**
 * Both the error and its id are optional: without an id the brackets in the summary are left out,
 * and without an error the details stay empty.
 */
interface FailedPageProps {
  error?: Error;
  errorId?: string;
  onRetry(): void;
  onGoAgent(): void;
}

export const FailedPage = ({ error, errorId, onRetry, onGoAgent }: FailedPageProps) => (
  <Notice
    role="alert"
    icon={<TriangleAlert size={28} strokeWidth={1.5} className="text-warning" />}
    title="页面暂时无法打开"
    text="已记录这次异常。重新加载会获取最新页面，不需要退出软件。"
  >
    <div className="mt-5 flex gap-2">
      <Button kind="primary" onClick={onRetry}>
        重新加载
      </Button>
      <Button onClick={onGoAgent}>返回 Agent</Button>
    </div>
    <details className="mt-5 max-w-full text-faint text-xs">
      <summary className="py-1 max-md:py-3.5">错误详情{errorId && `（${errorId}）`}</summary>
      <pre className="mt-1 whitespace-pre-wrap break-all rounded-md bg-panel p-3 text-left">
        {error?.message}
      </pre>
    </details>
  </Notice>
);
