/*
 * Fills the panel's place with a heading and a hint to choose a task, or with the heading alone
 * while `isOpening` is set.
 */
import { ClipboardList } from "lucide-react";
import { EmptyState, useIsWide } from "@/core/ui";
import { DetailFrame } from "./DetailFrame";

/** Keeps the panel's place beside the list while no task is open. */
export function EmptyPanel({ width, isOpening }: { width: number; isOpening?: boolean }) {
  const isWide = useIsWide();
  // On other windows DetailFrame would lay this empty panel over everything as a modal.
  if (!isWide) return null;
  return (
    <DetailFrame label="任务详情" width={width}>
      <h2 className="flex h-12 shrink-0 items-center border-line border-b px-5 text-muted text-sm">
        任务详情
      </h2>
      {!isOpening && (
        <div className="my-auto pb-24">
          <EmptyState icon={<ClipboardList size={28} strokeWidth={1.5} />} title="选择一个任务查看详情">
            任务内容、日期、清单和附件会固定显示在这里，列表区域不会再左右跳动。
          </EmptyState>
        </div>
      )}
    </DetailFrame>
  );
}
