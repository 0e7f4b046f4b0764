/*
 * Shows the text of a source as it was when cited and, when `current` is given, the present text
 * beside it. Without `current` the grid stays at one column.
 */
import type { SourceSnapshot } from "common/knowledge";
import { classes } from "@/core/ui";
import { KBModal } from "../../shared/KBModal";
import { SnapshotText } from "../../shared/SnapshotText";
import { useBasesStore } from "../state/context";

export function SnapshotDialog({ cited, current }: { cited: SourceSnapshot; current?: SourceSnapshot }) {
  const { closeDialog } = useBasesStore();
  // The cited number is the first one present: with no `selected_revision`, a `viewed_revision` of
  // 3 and a `revision` of 5 it reads v3. The text uses `||`, so empty content also moves on to the
  // original and then to the notice.
  return (
    <KBModal wide title={`来源依据 · ${cited.title}`} onClose={closeDialog}>
      <p className="mb-4 text-muted text-sm">
        正在查看引用版本 v{cited.selected_revision ?? cited.viewed_revision ?? cited.revision} · 当前版本 v
        {cited.current_revision ?? cited.revision}
        {cited.deleted_at && " · 来源已移入回收站"}
      </p>
      <div className={classes("grid gap-4", current && "md:grid-cols-2")}>
        <SnapshotText heading="引用时的来源正文">
          {cited.content || cited.original_content || "这个版本尚未补充解析正文。"}
        </SnapshotText>
        {current && (
          <SnapshotText heading={`当前来源正文 · v${current.revision}`}>
            {current.content || "当前来源尚未补充正文。"}
          </SnapshotText>
        )}
      </div>
    </KBModal>
  );
}
