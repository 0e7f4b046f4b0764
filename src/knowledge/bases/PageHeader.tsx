/*
 * Shows the bar at the top of the knowledge bases: a button that calls `selectBase()` with no id,
 * the name of the open base, a link to `/knowledge` and a refresh button. What it shows comes from
 * the bases store, and clicks go back to that store. The link is also handed the store's
 * `mayLeave`.
 */
import { ChevronLeft, ChevronRight, Inbox, RefreshCw } from "lucide-react";
import { Button, classes, IconButton } from "@/core/ui";
import { PageLink } from "../shared/PageLink";
import { useBases, useBasesStore, useIsBusy } from "./state/context";

export function PageHeader() {
  const store = useBasesStore();
  // Id 0 stands for no base chosen. The back button then disappears on phones, since there is
  // nothing to go back from.
  const isHome = useBases((state) => state.baseId === 0);
  // Undefined as long as no detail is loaded; the chevron and heading are then left out together.
  const name = useBases((state) => state.detail?.name);
  const loading = useBases((state) => state.loading);
  const isBusy = useIsBusy();
  return (
    <header className="flex h-12 shrink-0 items-center gap-1 border-line border-b px-2 max-md:in-data-[mobile-keyboard-open=true]:hidden">
      {/* On a phone the bar above says so already: what remains is the way back. */}
      <Button
        kind="quiet"
        className={classes("px-2! text-base! max-md:min-w-11", isHome && "max-md:hidden")}
        onClick={() => store.selectBase()}
      >
        <ChevronLeft size={20} className="md:hidden" />
        <span className="max-md:sr-only">知识库</span>
      </Button>
      {name && (
        <>
          <ChevronRight size={14} className="shrink-0 text-faint max-md:hidden" />
          <h1 title={name} className="min-w-0 truncate px-1 font-semibold">
            {name}
          </h1>
        </>
      )}
      <PageLink to="/knowledge" mayLeave={store.mayLeave} className="ml-auto">
        <Inbox size={16} strokeWidth={1.75} />
        知识整理
      </PageLink>
      <IconButton label="刷新知识库" disabled={loading || isBusy} onClick={store.refresh}>
        <RefreshCw size={16} strokeWidth={1.75} className={loading ? "animate-spin" : undefined} />
      </IconButton>
    </header>
  );
}
