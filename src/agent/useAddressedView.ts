import { useEffect, useLayoutEffect, useRef } from "react";
import { useLocation, useNavigate } from "react-router";
import { useBackDismiss, useIsMobile, useToast } from "@/core/ui";
import { isOwnPath, projectAddress, threadAddress, viewAt } from "./rules/address";
import { AGENT_NAVIGATE, activeThreadOf } from "./state/createAgentStore";
import { useAgentState, useAgentStore } from "./state/store";

const CONVERSATION_PRIORITY = 20;

/** Another page would take the field away, and the next keys would go nowhere. */
const isTyping = () =>
  !!document.activeElement?.closest<HTMLInputElement | HTMLTextAreaElement>("input, textarea")?.value;

/** Goes where a run leads, unless the user is typing. */
function useRunNavigation() {
  const navigate = useNavigate();
  const toast = useToast();
  useEffect(() => {
    function open(event: Event) {
      const { path, title } = (event as CustomEvent).detail ?? {};
      if (!isOwnPath(path)) return;
      if (!isTyping()) return void navigate(path);
      toast.toast(`你正在输入，没有切换到「${title}」`, "info", 0, {
        label: "打开",
        onClick: () => navigate(path),
      });
    }
    window.addEventListener(AGENT_NAVIGATE, open);
    return () => window.removeEventListener(AGENT_NAVIGATE, open);
  }, [navigate, toast]);
}

/** What the address shows. The store's selection follows it. */
export function useAddressedView() {
  const store = useAgentStore();
  const navigate = useNavigate();
  const { search, key: visit } = useLocation();
  const { threadId, projectId, section } = viewAt(search);
  /** Of the conversation, once it is there. */
  const ownAddress = useAgentState((state) => {
    const thread = activeThreadOf(state);
    return thread?.id === threadId ? threadAddress(thread) : undefined;
  });

  useLayoutEffect(() => {
    if (threadId) void store.selectThread(threadId);
  }, [store, threadId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: who goes on, if only to the same page, leaves the conversation that is starting there
  useLayoutEffect(() => {
    if (!threadId) store.selectProject(projectId);
  }, [store, threadId, projectId, visit]);

  const wasInHub = useRef(false);
  useEffect(() => {
    // The composer offers a connector only while it is ready, which a visit to the hub may have changed.
    if (wasInHub.current && section !== "connectors") void store.refresh();
    wasInHub.current = section === "connectors";
  }, [store, section]);

  useEffect(() => {
    if (ownAddress && ownAddress !== `/agent${search}`) navigate(ownAddress, { replace: true });
  }, [ownAddress, search, navigate]);
  useRunNavigation();

  // On a phone a conversation and what it covers share one entry of the history: a further step back would else lead
  // into the conversation again, and so on for ever.
  useBackDismiss(
    useIsMobile() && !!threadId,
    () => navigate(projectId ? projectAddress(projectId) : "/agent", { replace: true }),
    CONVERSATION_PRIORITY,
  );

  return { threadId, projectId, section, hasArrived: ownAddress !== undefined };
}

export type AddressedView = ReturnType<typeof useAddressedView>;
