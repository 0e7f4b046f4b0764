/*
 * Lists the versions of the open article as folded entries, in the order they arrive. Unfolding
 * one shows its text and, unless it is the present revision, a button that hands its number to
 * `restoreVersion`.
 */
import type { KnowledgeArticleVersion } from "common/knowledge-bases";
import { ChevronRight } from "lucide-react";
import { Button } from "@/core/ui";
import { KBModal } from "../../shared/KBModal";
import { SnapshotText } from "../../shared/SnapshotText";
import { formatShortDate } from "../rules/formatShortDate";
import { useBases, useBasesStore, useIsBusy } from "../state/context";

export function VersionsDialog({ versions }: { versions: KnowledgeArticleVersion[] }) {
  const { closeDialog, restoreVersion } = useBasesStore();
  // Read from the store and not from the list, so the button goes away from whichever version
  // becomes the open one. With revision 4 open, versions 3 and 2 offer to be restored and 4 does
  // not.
  const current = useBases((state) => state.openArticle?.revision);
  const isBusy = useIsBusy();
  // The revision serves as the React key, so it has to be unique within the list.
  return (
    <KBModal wide title="历史版本" onClose={closeDialog}>
      {versions.map(({ revision, reason, created_at, content }) => (
        <details key={revision} className="group border-line border-b last:border-b-0">
          <summary className="flex min-h-11 list-none items-center gap-2 rounded-md px-1 hover:bg-hover">
            <ChevronRight
              size={14}
              className="shrink-0 text-faint transition-transform group-open:rotate-90"
            />
            v{revision} · {reason} · {formatShortDate(created_at)}
          </summary>
          <div className="grid gap-3 pt-1 pb-4">
            {revision !== current && (
              <Button
                className="justify-self-start"
                disabled={isBusy}
                onClick={() => restoreVersion(revision)}
              >
                恢复此版本
              </Button>
            )}
            <SnapshotText>{content}</SnapshotText>
          </div>
        </details>
      ))}
    </KBModal>
  );
}
