/*
 * Shows the list of projects, or the start page of one project when an id is given. The list draws
 * from the shared agent store, while the start page loads its project itself. Every change made in
 * a dialog there is written both to that loaded copy and to the store, so page and navigation
 * agree. A conversation begun in the composer is handed up through onStarted.
 */
import type { AgentProject, AgentThread } from "common/agent";
import { Folder, Paperclip, Plus, Settings } from "lucide-react";
import { useState } from "react";
import { useNavigate } from "react-router";
import { agentWorkspaceApi } from "@/core/api";
import { useLoad } from "@/core/async";
import {
  Button,
  EmptyState,
  LoadingState,
  ManagementAction,
  ManagementToolbar,
  Notice,
  PageHeading,
} from "@/core/ui";
import { AgentComposer } from "../composer/AgentComposer";
import { projectAddress } from "../rules/address";
import { useAgentState, useAgentStore } from "../state/store";
import { ProjectDialog } from "./ProjectDialog";
import { ProjectResourcesPicker } from "./ProjectResourcesPicker";

/**
 * An undefined list means that it has not been loaded, an empty one that there are no projects:
 * the first shows the loading state, the second the invitation. After a failed load neither
 * appears.
 */
function ProjectList() {
  const { adoptProject } = useAgentStore();
  const projects = useAgentState((state) => state.projects);
  const hasFailed = useAgentState((state) => !!state.loadError);
  const navigate = useNavigate();
  const [isCreating, setCreating] = useState(false);
  return (
    <div className="space-y-3">
      <div className="flex items-end gap-3 pb-2">
        <PageHeading as="h2" kicker="你的工作空间" title="项目" isInPhoneBar>
          把相关对话、系统资料和项目说明放在一起，持续推进一件事。
        </PageHeading>
        <Button kind="primary" icon={<Plus size={15} />} onClick={() => setCreating(true)}>
          新建项目
        </Button>
      </div>
      <div className="grid gap-3 md:grid-cols-2">
        {projects?.map((project) => (
          <button
            key={project.id}
            type="button"
            className="min-w-0 space-y-2 rounded-xl border border-line p-4 text-left hover:bg-hover"
            onClick={() => navigate(projectAddress(project.id))}
          >
            <h3 className="flex items-center gap-2 font-medium">
              <Folder size={16} className="shrink-0 text-accent" />
              <span className="truncate">{project.name}</span>
            </h3>
            <p className="line-clamp-2 text-muted text-sm">
              {project.description || "添加项目说明和资料，开始围绕项目对话。"}
            </p>
            <p className="text-faint text-xs">
              {project.threadCount} 条对话 · {project.resourceCount} 项资料
            </p>
          </button>
        ))}
      </div>
      {!projects && !hasFailed && <LoadingState />}
      {projects?.length === 0 && (
        <div>
          <EmptyState
            icon={<Folder size={28} strokeWidth={1.5} />}
            title="从一个项目开始"
            action={
              <Button kind="primary" onClick={() => setCreating(true)}>
                创建第一个项目
              </Button>
            }
          >
            关联云笔记和知识库，让每次对话都能接上已有的背景。
          </EmptyState>
        </div>
      )}
      {isCreating && (
        <ProjectDialog
          onClose={() => setCreating(false)}
          onSaved={(project) => {
            // Runs before the dialog calls onClose: the project enters the store, then the address
            // moves to its page.
            adoptProject(project);
            navigate(projectAddress(project.id));
          }}
        />
      )}
    </div>
  );
}

/**
 * Goes through its states in a fixed order: nothing when the store has failed, then its own error,
 * then loading, then the page. Hooks stand above the first return, as React needs the same ones at
 * every draw.
 */
function ProjectLanding({
  projectId,
  onStarted,
}: {
  projectId: string;
  onStarted(thread: AgentThread): void;
}) {
  const { adoptProject, refreshProjects } = useAgentStore();
  // The page then says so already, and its retry brings this back too.
  const hasFailed = useAgentState((state) => !!state.loadError);
  // Keyed by the project id, so another id asks for another project. The set function replaces the
  // loaded data without a new request.
  const {
    data: project,
    error,
    reload,
    set,
  } = useLoad(projectId, () => agentWorkspaceApi.getProject(projectId), {
    failure: "操作失败，请重试",
    enabled: !hasFailed,
  });
  // One value for both dialogs, so they can never be open at once; undefined means none.
  const [open, setOpen] = useState<"settings" | "resources">();
  // Must come before the loading state: the load is disabled after a failure of the store, and the
  // spinner would turn without end. A project that is already here stays on the page.
  if (!project && hasFailed) return null;
  if (error)
    return (
      <Notice tone="danger" onRetry={reload}>
        {error}
      </Notice>
    );
  if (!project)
    return (
      <div className="m-auto">
        <LoadingState label="正在加载项目" />
      </div>
    );
  // The button turns a count of 0 into null, since React would print the 0 beside the icon; a
  // count of 3 is shown as 3.
  const count = project.resources?.length ?? 0;
  // Receives the result of either dialog.
  const take = (changed: AgentProject) => {
    // Updates the prop of the open picker, which is how a resource just linked gets its check
    // mark.
    set(changed);
    // Without this the list and the navigation would go on showing the old name and counts.
    adoptProject(changed);
  };
  return (
    <>
      <div className="my-auto space-y-7 pb-[8vh]">
        <h2 className="text-center font-medium text-2xl">我们要做什么？</h2>
        <AgentComposer
          newConversation
          placeholder="在这个项目中提问…"
          onStarted={(thread) => {
            // The conversation is passed on first and does not wait for the refresh below.
            onStarted(thread);
            // Brings the number of conversations up to date. A failure is dropped, because the
            // conversation has begun regardless and merely the counts stay old.
            refreshProjects().catch(() => {});
          }}
          footerStart={
            <Button
              kind="quiet"
              icon={<Paperclip size={16} />}
              aria-label={`添加或管理项目资料，已关联 ${count} 项`}
              title={`项目资料 · ${count} 项已关联`}
              onClick={() => setOpen("resources")}
            >
              {count || null}
            </Button>
          }
        />
      </div>
      <ManagementToolbar label="项目管理" className="absolute bottom-2 left-3 flex">
        <ManagementAction label="项目设置" onClick={() => setOpen("settings")}>
          <Settings size={16} />
        </ManagementAction>
      </ManagementToolbar>
      {open === "settings" && (
        <ProjectDialog project={project} onClose={() => setOpen(undefined)} onSaved={take} />
      )}
      {open === "resources" && (
        <ProjectResourcesPicker project={project} onClose={() => setOpen(undefined)} onUpdated={take} />
      )}
    </>
  );
}

export default function ProjectsView({
  projectId,
  onStarted,
}: {
  projectId: string | null;
  onStarted(thread: AgentThread): void;
}) {
  // Going from one project to another keeps the same ProjectLanding mounted; the changed id
  // reaches it as the key of its load.
  return projectId ? <ProjectLanding projectId={projectId} onStarted={onStarted} /> : <ProjectList />;
}
