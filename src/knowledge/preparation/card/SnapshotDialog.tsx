import type { SourceSnapshot } from "common/knowledge";
import { KBModal } from "../../shared/KBModal";
import { SnapshotText } from "../../shared/SnapshotText";
import { usePreparationStore } from "../state/PreparationProvider";

/** A source as it was when a card was made of it. */
export function SnapshotDialog({ snapshot }: { snapshot: SourceSnapshot }) {
  const store = usePreparationStore();
  const { title, revision, selected_revision = revision, current_revision = revision } = snapshot;
  return (
    <KBModal wide title={`原始依据 · ${title}`} onClose={() => store.setState({ snapshot: undefined })}>
      <p className="mb-3 text-muted text-sm">
        引用版本 v{selected_revision} · 当前版本 v{current_revision}
        {snapshot.deleted_at && " · 来源已在回收站"}
      </p>
      <SnapshotText>
        {snapshot.content || snapshot.original_content || "这个版本没有解析正文，可下载原件。"}
      </SnapshotText>
    </KBModal>
  );
}
