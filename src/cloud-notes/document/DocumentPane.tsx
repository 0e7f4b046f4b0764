/*
 * Decides whether the document column is shown, and whether it stands in the page or covers a
 * phone's screen. Inside it comes the open note or, without one, a loading, failed or empty state.
 * Leaving by the back gesture uses the same function as the header's back button.
 */
import { FileText } from "lucide-react";
import {
  Button,
  classes,
  EmptyState,
  FailedState,
  LAYERS,
  LoadingState,
  useBackDismiss,
  useIsMobile,
} from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { OpenDocument } from "./OpenDocument";
import { useLeaveEditor } from "./useLeaveEditor";

/**
 * Follows the viewport variables where they are set, and otherwise fills the screen from 0px at
 * 100dvh. The padding keeps the content out of the device's safe areas.
 */
const FULL_SCREEN =
  "fixed inset-x-0 top-[var(--mobile-viewport-top,0px)] h-[var(--mobile-viewport-height,100dvh)] p-[env(safe-area-inset-top)_env(safe-area-inset-right)_env(safe-area-inset-bottom)_env(safe-area-inset-left)]";

function NoDocument() {
  const store = useCloudNotesStore();
  const isOpening = useCloudNotes((state) => state.openingNoteId !== null);
  const isTrash = useCloudNotes((state) => state.trashMode);
  // Looked at after `isOpening`, so an attempt in progress hides an earlier failure. With neither,
  // the invitation to choose or create a note appears.
  const failed = useCloudNotes((state) => state.failedOpening);
  if (isOpening) return <LoadingState label="正在打开云笔记…" />;
  if (failed) return <FailedState title="笔记没有打开" message={failed.message} onRetry={failed.retry} />;
  return (
    <EmptyState
      icon={<FileText size={32} strokeWidth={1.5} />}
      title="选择一篇云笔记"
      action={
        <Button kind="primary" disabled={isTrash} onClick={() => store.createCloudNote()}>
          新建云笔记
        </Button>
      }
    >
      在这里撰写长文、项目资料和系统性笔记，内容会自动保存。
    </EmptyState>
  );
}

export function DocumentPane({ isArticle }: { isArticle: boolean }) {
  const leaveEditor = useLeaveEditor();
  const isPhone = useIsMobile();
  const note = useCloudNotes((state) => state.currentNote);
  // False on a wide screen even if `mobileEditorOpen` is still set, so no back handler is active
  // there and nothing covers the page.
  const isEntered = useCloudNotes((state) => isPhone && state.mobileEditorOpen);
  useBackDismiss(isEntered, leaveEditor, LAYERS.pageMode.priority);
  if (isPhone && !isEntered && !isArticle) return null;
  // An article on a phone is shown without being entered, and stays in the flow of its page even
  // when it is.
  const covers = isEntered && !isArticle;
  return (
    <section
      aria-label="云笔记正文"
      style={covers ? { zIndex: LAYERS.detail.zIndex } : undefined}
      className={classes("flex min-h-0 min-w-0 flex-1 flex-col bg-page md:min-w-60", covers && FULL_SCREEN)}
    >
      {note ? <OpenDocument note={note} /> : <NoDocument />}
    </section>
  );
}
