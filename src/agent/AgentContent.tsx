/*
 * Chooses the main view from the address: an open conversation comes first, then the section, with
 * the welcome page for whatever has no view of its own. The welcome, project and skill views can
 * each start a conversation, and all of them end in `openStarted`, which moves the address on and
 * so changes what is chosen here.
 */
import type { AgentThread } from "common/agent";
import { lazy, Suspense } from "react";
import { useNavigate } from "react-router";
import { LoadingState, later, useIsMobile } from "@/core/ui";
import { AgentComposer } from "./composer/AgentComposer";
import { ConversationView } from "./conversation/ConversationView";
import { ScriptNote } from "./notices";
import { rememberVisit, threadAddress } from "./rules/address";
import { SkillsView } from "./SkillsView";
import { useAgentStore } from "./state/store";
import type { AddressedView } from "./useAddressedView";

const ProjectsView = later(() => import("./projects/ProjectsView"));
const ConnectorHub = lazy(() => import("./connectors/ConnectorHub"));

const Welcome = ({ onStarted }: { onStarted(thread: AgentThread): void }) => (
  <div className="my-auto space-y-7 pb-[6vh]">
    <h2 className="text-center font-medium text-2xl">有什么可以帮忙的？</h2>
    <div className="space-y-4">
      <AgentComposer newConversation placeholder="向 AI 提问，或让我帮你查找资料…" onStarted={onStarted} />
      <ScriptNote />
    </div>
  </div>
);

/** What stands between the header and the composer. */
export function AgentContent({ threadId, projectId, section }: AddressedView) {
  const store = useAgentStore();
  const navigate = useNavigate();
  const isPhone = useIsMobile();
  // On a phone the new conversation takes the place of the page it began on, so Back does not
  // return to that page.
  const openStarted = (thread: AgentThread) => navigate(threadAddress(thread), { replace: isPhone });

  async function startWithSkill(skillId: string) {
    // Has to be taken before the await, since it marks where the user was when the request began.
    const isStillHere = rememberVisit();
    // The page shows why it failed.
    const thread = await store.createThread({ metadata: { skillId } }).catch(() => undefined);
    // A user who has gone elsewhere meanwhile is not pulled into the new conversation, though it
    // has been created.
    if (thread && isStillHere()) openStarted(thread);
  }

  // The key gives each conversation a fresh view, so no local state passes from one to the next.
  if (threadId) return <ConversationView key={threadId} threadId={threadId} />;
  switch (section) {
    case "projects":
      return (
        <Suspense>
          <ProjectsView key={projectId} projectId={projectId} onStarted={openStarted} />
        </Suspense>
      );
    case "skills":
      return <SkillsView onUse={startWithSkill} />;
    case "connectors":
      return (
        <Suspense fallback={<LoadingState label="正在加载连接器…" />}>
          <ConnectorHub onPermissionsChanged={store.refresh} />
        </Suspense>
      );
    default:
      return <Welcome onStarted={openStarted} />;
  }
}
