import { ChevronRight, Inbox, RefreshCw } from "lucide-react";
import { Button, IconButton } from "@/core/ui";
import { PageLink } from "../shared/PageLink";
import { useBases, useBasesStore, useIsBusy } from "./state/context";

export function PageHeader() {
  const store = useBasesStore();
  const name = useBases((state) => state.detail?.name);
  const loading = useBases((state) => state.loading);
  const isBusy = useIsBusy();
  return (
    <header className="flex h-12 shrink-0 items-center gap-1 border-line border-b px-2 max-md:in-data-[mobile-keyboard-open=true]:hidden">
      <Button kind="quiet" className="px-2! text-base!" onClick={() => store.selectBase()}>
        知识库
      </Button>
      {name && (
        <>
          <ChevronRight size={14} className="shrink-0 text-faint" />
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
