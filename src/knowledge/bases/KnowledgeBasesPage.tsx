/*
 * Sets up the page around one store and hands it down through the context. The store is given the
 * user, toasts, navigation and the confirming question from here, and useGuardedQuery is given its
 * mayLeave and applyQuery. Screen then picks the view from the store's state, while the dialogs
 * stand beside it and survive a change of view.
 */
import { useNavigate } from "react-router";
import { useStartedStore } from "@/core/page-store";
import { useAuth } from "@/core/session";
import { FailedState, LoadingState, useFocusThrough } from "@/core/ui";
import { useGuardedQuery } from "../shared/useGuardedQuery";
import { ArticleReader } from "./articles/KnowledgeView";
import { Dialogs } from "./Dialogs";
import { Home } from "./home/Home";
import { PageHeader } from "./PageHeader";
import { BasesContext, useBases, useBasesStore, useIsBusy } from "./state/context";
import { createBasesStore } from "./state/createBasesStore";
import { Workspace } from "./workspace/Workspace";

export default function KnowledgeBasesPage() {
  const navigate = useNavigate();
  const userId = useAuth().user?.id;
  const store = useStartedStore(({ toast }) =>
    createBasesStore({
      userId,
      toast,
      navigate,
      // Blocks until the user answers, so the store gets a plain boolean.
      confirm: (question) => window.confirm(question),
      fetchReader: ArticleReader.preload,
    }),
  );
  useGuardedQuery({ mayLeave: store.mayLeave, apply: store.applyQuery });

  return (
    <BasesContext value={store}>
      <div className="flex h-full flex-col">
        <PageHeader />
        <div className="relative min-h-0 flex-1">
          <Screen />
        </div>
      </div>
      <Dialogs />
    </BasesContext>
  );
}

function Screen() {
  const { refresh } = useBasesStore();
  const loadError = useBases((state) => state.loadError);
  const loading = useBases((state) => state.loading);
  // Only whether there is a detail decides between workspace and home.
  const hasDetail = useBases((state) => state.detail !== undefined);
  // Has to stay above the early return, as hooks must run in the same order on every render.
  useFocusThrough(useIsBusy() || loading);
  // An error goes before all else and replaces even an open workspace.
  if (loadError) return <FailedState message={loadError} retryLabel="重新加载" onRetry={refresh} />;
  // Every change of view loads. The workspace stays beneath, and only a wait that lasts comes into sight.
  return (
    <>
      {hasDetail ? <Workspace /> : !loading && <Home />}
      {loading && (
        <div className="absolute inset-0 z-20 bg-page transition-opacity delay-150 starting:opacity-0">
          <LoadingState label="正在打开知识库" />
        </div>
      )}
    </>
  );
}
