/*
 * Lists the pages of the base's detail that carry a `deleted_at` and passes the id of the chosen
 * one to `restoreArticle`.
 */
import { Trash2 } from "lucide-react";
import { Button, EmptyState } from "@/core/ui";
import { useBases, useBasesStore, useIsBusy } from "../state/context";
import { ViewFrame } from "./ViewFrame";

export default function TrashView() {
  const { restoreArticle } = useBasesStore();
  // A filter inside the selector would return a new array on every read; outside it, the selected
  // value is the stored array. Without detail the list is empty.
  const trashed = useBases((state) => state.detail?.pages)?.filter((page) => page.deleted_at) ?? [];
  const isBusy = useIsBusy();
  return (
    <ViewFrame title="知识回收站" text="恢复已移除的知识页；原始资料在知识整理中管理。">
      {trashed.length === 0 && (
        <EmptyState icon={<Trash2 size={28} strokeWidth={1.5} />} title="回收站是空的" />
      )}
      <ul>
        {trashed.map(({ id, title }) => (
          <li key={id} className="flex items-center gap-3 border-line border-b py-2 first:border-t">
            <span className="wrap-anywhere min-w-0 flex-1">{title}</span>
            <Button disabled={isBusy} onClick={() => restoreArticle(id)}>
              恢复
            </Button>
          </li>
        ))}
      </ul>
    </ViewFrame>
  );
}
