import type { AgentThread } from "common/agent";
import { ArrowDown, ChevronRight, PanelLeft, SquarePen } from "lucide-react";
import { lazy, Suspense, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useLocation, useNavigate } from "react-router";
import {
  Badge,
  Button,
  classes,
  Drawer,
  IconButton,
  LoadingState,
  later,
  useBackDismiss,
  useIsMobile,
  useToast,
} from "@/core/ui";
import { AgentComposer } from "./composer/AgentComposer";
import { ConversationView } from "./conversation/ConversationView";
import { useConversationAutoScroll } from "./conversation/useConversationAutoScroll";
import { Notices, ScriptNote } from "./notices";
import { AgentNavigationRail } from "./rail/AgentNavigationRail";
import {
  AGENT_SECTIONS,
  isOwnPath,
  projectAddress,
  rememberVisit,
  sectionAddress,
  threadAddress,
  viewAt,
} from "./rules/address";
import { SkillsView } from "./SkillsView";
import { AGENT_NAVIGATE, activeThreadOf } from "./state/createAgentStore";
import { AgentStoreProvider, useAgentState, useAgentStore } from "./state/store";

const ProjectsView = later(() => import("./projects/ProjectsView"));
const ConversationMenu = later(() => import("./projects/ConversationMenu"));
const ConnectorHub = lazy(() => import("./connectors/ConnectorHub"));
const CONVERSATION_PRIORITY = 20;

/** Another page would take the field away, and the next keys would go nowhere. */
const isTyping = () =>
  !!document.activeElement?.closest<HTMLInputElement | HTMLTextAreaElement>("input, textarea")?.value;

/** The address decides what is shown, and the store's selection follows it. */
function AgentWorkspaceScreen() {
  const store = useAgentStore();
  const navigate = useNavigate();
  const toast = useToast();
  const { search, key: visit } = useLocation();
  const { threadId, projectId, section } = viewAt(search);
  const model = useAgentState((state) => state.runtimeStatus?.model);
  const connection = useAgentState((state) => state.connectionStatus);
  /** Empty while it is still to come, and absent when there is no such project. */
  const projectName = useAgentState(
    ({ projects, loadError }) =>
      projects?.find(({ id }) => id === projectId)?.name ?? (projects || loadError ? undefined : ""),
  );
  const ownAddress = useAgentState((state) => {
    const thread = activeThreadOf(state);
    return thread?.id === threadId ? threadAddress(thread) : undefined;
  });
  const lastRunId = useAgentState((state) => activeThreadOf(state)?.runs.at(-1)?.id);
  const scroll = useConversationAutoScroll(threadId ? `${threadId}:${lastRunId}` : "");
  const [isDrawerOpen, setDrawerOpen] = useState(false);
  const wasInHub = useRef(false);
  const isTalking = threadId || section === "home";

  useLayoutEffect(() => {
    if (threadId) void store.selectThread(threadId);
  }, [store, threadId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: who goes on, if only to the same page, leaves the conversation that is starting there
  useLayoutEffect(() => {
    if (!threadId) store.selectProject(projectId);
  }, [store, threadId, projectId, visit]);
  useEffect(() => {
    // The composer offers a connector only while it is ready, which a visit to the hub may have changed.
    if (wasInHub.current && section !== "connectors") void store.refresh();
    wasInHub.current = section === "connectors";
  }, [store, section]);
  useEffect(() => {
    if (ownAddress && ownAddress !== `/agent${search}`) navigate(ownAddress, { replace: true });
  }, [ownAddress, search, navigate]);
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
  // On a phone a conversation and what it covers share one entry of the history: a further step back would else lead
  // into the conversation again, and so on for ever.
  const isPhone = useIsMobile();
  useBackDismiss(
    isPhone && !!threadId,
    () => navigate(projectId ? projectAddress(projectId) : "/agent", { replace: true }),
    CONVERSATION_PRIORITY,
  );

  const openStarted = (thread: AgentThread) => navigate(threadAddress(thread), { replace: isPhone });
  async function startWithSkill(skillId: string) {
    const isStillHere = rememberVisit();
    // The page shows why it failed.
    const thread = await store.createThread({ metadata: { skillId } }).catch(() => undefined);
    if (thread && isStillHere()) openStarted(thread);
  }

  function content() {
    if (threadId) return <ConversationView key={threadId} threadId={threadId} />;
    if (section === "projects")
      return (
        <Suspense>
          <ProjectsView key={projectId} projectId={projectId} onStarted={openStarted} />
        </Suspense>
      );
    if (section === "skills") return <SkillsView onUse={startWithSkill} />;
    if (section === "connectors")
      return (
        <Suspense fallback={<LoadingState label="正在加载连接器…" />}>
          <ConnectorHub onPermissionsChanged={store.refresh} />
        </Suspense>
      );
    return (
      <div className="my-auto space-y-7 pb-[6vh]">
        <h2 className="text-center font-medium text-2xl">有什么可以帮忙的？</h2>
        <div className="space-y-4">
          <AgentComposer
            newConversation
            placeholder="向 AI 提问，或让我帮你查找资料…"
            onStarted={openStarted}
          />
          <ScriptNote />
        </div>
      </div>
    );
  }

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
        <header className="flex h-[54px] shrink-0 items-center gap-2 border-line border-b px-4 max-md:pl-1 md:h-12">
          <span className="min-[901px]:hidden">
            <IconButton label="打开工作台导航" onClick={() => setDrawerOpen(true)}>
              <PanelLeft size={18} />
            </IconButton>
          </span>
          {!isTalking && projectId && projectName !== undefined && (
            <>
              <Button kind="quiet" className="-mx-2" onClick={() => navigate(sectionAddress("projects"))}>
                项目
              </Button>
              <ChevronRight size={14} className="shrink-0 text-faint" />
            </>
          )}
          <h1 className={classes("font-semibold text-lg max-md:text-xl", !isTalking && "truncate")}>
            {isTalking ? "Agent" : ((projectId && projectName) ?? AGENT_SECTIONS[section])}
          </h1>
          {isTalking && model && (
            <span
              role="note"
              title={`当前模型：${model}`}
              aria-label={`当前模型：${model}`}
              className="truncate text-muted text-sm"
            >
              {model}
            </span>
          )}
          <span className="flex-1" />
          {connection !== "connected" && (
            <Badge role="status" tone="warning">
              {connection === "offline" ? "离线" : "正在重连"}
            </Badge>
          )}
          {isTalking && (
            <span className="min-[901px]:hidden">
              <IconButton label="新建对话" onClick={() => navigate("/agent")}>
                <SquarePen size={18} />
              </IconButton>
            </span>
          )}
          <Suspense>{ownAddress && <ConversationMenu key={threadId} />}</Suspense>
        </header>
        <div ref={scroll.viewportRef} onScroll={scroll.onScroll} className="min-h-0 flex-1 overflow-y-auto">
          <div ref={scroll.contentRef} className="mx-auto flex min-h-full max-w-3xl flex-col gap-4 px-5 py-6">
            <Notices />
            {content()}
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
            <div inert={!ownAddress}>
              <AgentComposer />
            </div>
            <p className="py-2 text-center text-faint text-xs">Agent 也会犯错，请核对重要信息。</p>
          </footer>
        )}
      </div>
    </div>
  );
}

export default function AgentWorkspacePage() {
  return (
    <AgentStoreProvider>
      <AgentWorkspaceScreen />
    </AgentStoreProvider>
  );
}
