/*
 * Shows the dialog that the store's state names, so no more than one at a time. Its kind decides
 * the component and which data go along.
 */
import { Suspense } from "react";
import { later } from "@/core/ui";
import { SnapshotDialog } from "./articles/SnapshotDialog";
import { VersionsDialog } from "./articles/VersionsDialog";
import { NewDirectoryDialog } from "./chapters/NewDirectoryDialog";
import { CreateBaseDialog } from "./home/CreateBaseDialog";
import { useBases } from "./state/context";

/**
 * Fetched by a dynamic import; until it arrives, the Suspense without a fallback shows nothing.
 */
const DirectoryManager = later(() => import("./chapters/DirectoryManager"));

export function Dialogs() {
  const dialog = useBases((state) => state.dialog);
  switch (dialog?.kind) {
    case "create-base":
      return <CreateBaseDialog />;
    case "directories":
      return (
        <Suspense>
          <DirectoryManager />
        </Suspense>
      );
    case "new-directory":
      return <NewDirectoryDialog startsAsChapterZero={dialog.chapterZero} />;
    case "snapshot":
      return <SnapshotDialog cited={dialog.cited} current={dialog.current} />;
    case "versions":
      return <VersionsDialog versions={dialog.versions} />;
    // Also the case without a dialog, where `dialog` is undefined.
    default:
      return null;
  }
}
