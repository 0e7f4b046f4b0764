/*
 * Shows where the user is and whether the agent is reachable. On the home page and in a
 * conversation the title is a fixed word, followed by the model's name and, in narrow windows, a
 * button for a new conversation. Elsewhere it is the name of the section or project. The address
 * comes in as `view`, while the project, model and connection are read from the store.
 */
import { ChevronRight, PanelLeft, SquarePen } from "lucide-react";
import { Suspense } from "react";
import { useNavigate } from "react-router";
import { Badge, Button, classes, IconButton, later } from "@/core/ui";
import { AGENT_SECTIONS, sectionAddress } from "./rules/address";
import { useAgentState } from "./state/store";
import type { AddressedView } from "./useAddressedView";

const ConversationMenu = later(() => import("./projects/ConversationMenu"));

/**
 * A project's name has three states. While the projects load it is empty, so the title stays blank
 * and the way back to the projects already shows. Once found, it is the title. If the project is
 * missing or loading failed, it is undefined and `??` falls through to the section's name; `||`
 * would do so during loading too and make the title flicker.
 */
function Title({ threadId, projectId, section }: AddressedView) {
  const navigate = useNavigate();
  /** Empty while it is still to come, and absent when there is no such project. */
  const projectName = useAgentState(
    ({ projects, loadError }) =>
      projects?.find(({ id }) => id === projectId)?.name ?? (projects || loadError ? undefined : ""),
  );
  const isTalking = threadId || section === "home";
  return (
    <>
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
    </>
  );
}

function ModelName() {
  const model = useAgentState((state) => state.runtimeStatus?.model);
  // The status may not have come yet, or may name no model; then nothing is shown.
  if (!model) return null;
  const label = `当前模型：${model}`;
  return (
    <span role="note" title={label} aria-label={label} className="truncate text-muted text-sm">
      {model}
    </span>
  );
}

export function AgentHeader({ view, onOpenDrawer }: { view: AddressedView; onOpenDrawer(): void }) {
  const navigate = useNavigate();
  // Every state other than "connected" brings up the badge; "offline" has its own wording and the
  // rest read as reconnecting.
  const connection = useAgentState((state) => state.connectionStatus);
  // The same test as in `Title`, so that the model's name and the fixed title appear together.
  const isTalking = view.threadId || view.section === "home";
  return (
    <header className="flex h-[54px] shrink-0 items-center gap-2 border-line border-b px-4 max-md:pl-1 md:h-12">
      <span className="min-[901px]:hidden">
        <IconButton label="打开工作台导航" onClick={onOpenDrawer}>
          <PanelLeft size={18} />
        </IconButton>
      </span>
      <Title {...view} />
      {isTalking && <ModelName />}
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
      <Suspense>{view.hasArrived && <ConversationMenu key={view.threadId} />}</Suspense>
    </header>
  );
}
