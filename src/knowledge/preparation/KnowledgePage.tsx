/*
 * Puts together the preparation page: header, stage tabs, a list with its detail pane, a toolbar
 * and the dialogs. `PreparationProvider` wraps them all, because they read and change one store
 * instead of passing props to each other. `WorkspaceArea` replaces list and pane while loading or
 * after a failed load, and otherwise chooses the phone layout from what is listed and selected.
 */
import { Library, Plus } from "lucide-react";
import {
  Button,
  classes,
  FailedState,
  LoadingState,
  PageHeaderAction,
  useFocusThrough,
  useIsMobile,
} from "@/core/ui";
import { PageLink } from "../shared/PageLink";
import { SnapshotDialog } from "./card/SnapshotDialog";
import { DetailPane } from "./DetailPane";
import { StageList } from "./list/StageList";
import { StageTabs } from "./list/StageTabs";
import { CaptureDialog } from "./source/CaptureDialog";
import {
  PreparationProvider,
  useIsActing,
  usePreparation,
  usePreparationStore,
} from "./state/PreparationProvider";
import { justDoneEntries } from "./state/page";
import { BulkTrashDialog } from "./trash/BulkTrashDialog";
import { PreparationToolbar } from "./trash/PreparationToolbar";
import { TrashDialog } from "./trash/TrashDialog";

/**
 * `mayLeave` and `openCapture` are handed over as bare functions, so they must work without
 * `this`.
 */
function Header() {
  const store = usePreparationStore();
  return (
    <header className="flex items-center gap-2 px-4 max-md:in-data-[mobile-keyboard-open=true]:hidden md:px-6 md:pt-5 md:pb-2">
      <div className="min-w-0 flex-1">
        <h1 className="font-semibold text-xl max-md:hidden">知识整理</h1>
        <p className="text-muted text-xs md:text-sm">
          先收集原文、提炼知识卡片，确认入库时再逐条选择知识库。
        </p>
      </div>
      <PageLink to="/knowledge-bases" mayLeave={store.mayLeave} className="max-md:-mr-3">
        <Library size={16} />
        知识库
      </PageLink>
      <PageHeaderAction>
        <Button kind="primary" icon={<Plus size={16} />} onClick={store.openCapture}>
          收集资料
        </Button>
      </PageHeaderAction>
    </header>
  );
}

function WorkspaceArea() {
  const store = usePreparationStore();
  const isLoading = usePreparation((state) => state.isLoading);
  const error = usePreparation((state) => state.loadError);
  const isPhone = useIsMobile();
  // Beside a list the pane says what the stage is for. Under one that would only take its room, unless jobs stand there.
  const hasOnlyList = usePreparation(({ stage, lists, cardId, sourceId }) => {
    // Only the last entry is looked at, so a job counts here only when it closes the list. On a
    // phone with nothing selected, two entries that aren't jobs leave the pane out, while a list
    // ending in a job, or an empty one, keeps it.
    const last = lists[stage].at(-1);
    return isPhone && !cardId && !sourceId && last !== undefined && last.kind !== "job";
  });
  // Can't be true together with `hasOnlyList`, which needs a last entry where this needs an empty
  // list.
  const hasOnlyJustDone = usePreparation(
    (state) => isPhone && state.lists[state.stage].length === 0 && justDoneEntries(state).length > 0,
  );
  // Called before the early returns, since hooks must run on every render.
  useFocusThrough(useIsActing());
  // Loading is tested first, so an error still in the store stays hidden during a load.
  if (isLoading) return <LoadingState label="正在加载知识整理" />;
  if (error)
    return (
      <FailedState
        message={error}
        retryLabel="重新加载"
        onRetry={() => store.loadWorkspace({ visible: true })}
      />
    );
  // The number of phone rows has to match the children: two without the pane, three with it. In
  // the last case the list gets 30% of the height but at least 110px, so 180px of 600 and 110px of
  // 300. From `md` on the pane spans both rows of the right column, which puts the toolbar under
  // the list.
  return (
    <div
      className={classes(
        "grid min-h-0 flex-1 grid-cols-1 divide-line max-md:divide-y md:grid-cols-[285px_minmax(0,1fr)] md:grid-rows-[minmax(0,1fr)_auto]",
        hasOnlyList
          ? "max-md:grid-rows-[minmax(0,1fr)_auto]"
          : hasOnlyJustDone
            ? "max-md:grid-rows-[auto_minmax(0,1fr)_auto]"
            : "max-md:grid-rows-[max(110px,30%)_minmax(0,1fr)_auto]",
      )}
    >
      <StageList />
      {!hasOnlyList && <DetailPane />}
      <PreparationToolbar />
    </div>
  );
}

/**
 * Each dialog is mounted only while its state is set, so its local state starts afresh at every
 * opening. `snapshot` is both the switch and the content.
 */
function Dialogs() {
  const isCaptureOpen = usePreparation((state) => state.isCaptureOpen);
  const isBulkDialogOpen = usePreparation((state) => state.isBulkDialogOpen);
  const isTrashOpen = usePreparation((state) => state.isTrashOpen);
  const snapshot = usePreparation((state) => state.snapshot);
  return (
    <>
      {isCaptureOpen && <CaptureDialog />}
      {isBulkDialogOpen && <BulkTrashDialog />}
      {isTrashOpen && <TrashDialog />}
      {snapshot && <SnapshotDialog snapshot={snapshot} />}
    </>
  );
}

export default function KnowledgePage() {
  return (
    <PreparationProvider>
      <div className="flex h-full flex-col">
        <Header />
        <StageTabs />
        <WorkspaceArea />
      </div>
      <Dialogs />
    </PreparationProvider>
  );
}
