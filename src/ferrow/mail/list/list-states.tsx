import type { ReactNode } from "react";
import { Skeleton } from "../../core/kit/display";
import { EmptyState } from "../EmptyState";

export const SYNCING_TEXT = "正在同步邮件，请稍候…";

export const MailListSkeleton = () => (
  <div role="status" aria-label="正在加载邮件" className="mail-list-skeleton h-full overflow-hidden">
    {[1, 2, 3, 4, 5, 6, 7, 8].map((row) => (
      <div key={row} aria-hidden className="flex h-19.5 gap-3 border-line border-b p-3">
        <Skeleton className="size-8 rounded-full" />
        <div className="flex-1 space-y-2">
          <Skeleton className="h-3 w-28" />
          <Skeleton className="h-3 w-3/4" />
          <Skeleton className="h-3" />
        </div>
      </div>
    ))}
  </div>
);

export const EmptyList = ({ status, children }: { status: string; children?: ReactNode }) => (
  <div className="flex h-full flex-col items-center justify-center gap-1 p-4 text-center">
    <EmptyState className="mb-2 max-w-full" />
    <p role="status" className="text-muted">
      {status}
    </p>
    {children}
  </div>
);

/** The bar at the foot of a list. */
export const MailListManagementToolbar = ({ label, children }: { label: string; children: ReactNode }) => (
  <div role="toolbar" aria-label={label} className="mail-list-management">
    {children}
  </div>
);
