/*
 * Puts the agent page together: navigation at the side or in a drawer, the header, a scrolling
 * middle, and a composer below an open conversation. The address view is worked out once and
 * handed to header and content, so both show the same place. Scrolling is left to a hook that is
 * tied to the viewport and the content through their refs.
 */
import { ArrowDown } from "lucide-react";
import { useState } from "react";
import { Button, Drawer } from "@/core/ui";
import { AgentContent } from "./AgentContent";
import { AgentHeader } from "./AgentHeader";
import { AgentComposer } from "./composer/AgentComposer";
import { useConversationAutoScroll } from "./conversation/useConversationAutoScroll";
import { Notices } from "./notices";
import { AgentNavigationRail } from "./rail/AgentNavigationRail";
import { activeThreadOf } from "./state/createAgentStore";
import { AgentStoreProvider, useAgentState } from "./state/store";
import { useAddressedView } from "./useAddressedView";

function AgentWorkspace() {
  const view = useAddressedView();
  // `threadId` comes from the address and decides whether the footer exists. Until `hasArrived` is
  // true the composer is visible but inert, so it takes neither focus nor clicks.
  const { threadId, hasArrived } = view;
  // Undefined without an active thread or without runs.
  const lastRunId = useAgentState((state) => activeThreadOf(state)?.runs.at(-1)?.id);
  // The key names the conversation and its latest run, so it changes with either: "t1:r1" becomes
  // "t1:r2" when a further run is added to the same thread.
  const scroll = useConversationAutoScroll(threadId ? `${threadId}:${lastRunId}` : "");
  // Concerns windows up to 900 pixels wide, where the fixed rail is hidden and the header has the
  // button that opens the drawer.
  const [isDrawerOpen, setDrawerOpen] = useState(false);

  return (
    <div className="flex h-full min-h-0">
      <div className="border-line border-r max-[901px]:hidden">
        <AgentNavigationRail />
      </div>
      {isDrawerOpen && (
        <Drawer
          side="left"
          aria-label="Agent 工作台导航"
          className="w-64"
          backdrop={{ "aria-label": "关闭工作台导航", "aria-hidden": false }}
          onClose={() => setDrawerOpen(false)}
        >
          <AgentNavigationRail onClose={() => setDrawerOpen(false)} />
        </Drawer>
      )}
      <div className="relative flex min-w-0 flex-1 flex-col">
        <AgentHeader view={view} onOpenDrawer={() => setDrawerOpen(true)} />
        <div
          ref={scroll.viewportRef}
          data-printed={threadId && ""}
          onScroll={scroll.onScroll}
          className="min-h-0 flex-1 overflow-y-auto"
        >
          <div ref={scroll.contentRef} className="mx-auto flex min-h-full max-w-3xl flex-col gap-4 px-5 py-6">
            <Notices />
            <AgentContent {...view} />
          </div>
        </div>
        {threadId && (
          <footer className="relative mx-auto w-full max-w-3xl px-4">
            {scroll.showLatest && (
              <Button
                className="absolute -top-12 left-1/2 -translate-x-1/2 shadow-sm"
                icon={<ArrowDown size={14} />}
                onClick={scroll.scrollToLatest}
              >
                回到最新消息
              </Button>
            )}
            <div inert={!hasArrived}>
              <AgentComposer />
            </div>
            <p className="py-2 text-center text-faint text-xs">Agent 也会犯错，请核对重要信息。</p>
          </footer>
        )}
      </div>
    </div>
  );
}

/**
 * The provider has to be a separate parent, because `AgentWorkspace` reads the store in its own
 * body and cannot supply it to itself.
 */
export default function AgentWorkspacePage() {
  return (
    <AgentStoreProvider>
      <AgentWorkspace />
    </AgentStoreProvider>
  );
}
