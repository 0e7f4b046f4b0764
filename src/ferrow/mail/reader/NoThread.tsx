import { Mail, Sparkles } from "lucide-react";
import { openCompose } from "../../core/address";
import { useIsAIEnabled } from "../../core/data/settings";
import { Button } from "../../core/kit/Button";
import { EmptyState } from "../EmptyState";
import { useAssistantPanel } from "./assistant/useAssistantPanel";

export function NoThread() {
  const { toggleOpen } = useAssistantPanel();
  return (
    <div className="m-auto flex flex-col items-center p-6 text-center">
      <EmptyState />
      <p className="mt-4 font-medium text-lg">It's empty here</p>
      <p className="text-muted">Choose an email to view details</p>
      <div className="mt-4 flex flex-wrap justify-center gap-2">
        {useIsAIEnabled() && (
          <Button variant="outline" size="xs" onClick={toggleOpen}>
            <Sparkles />
            Ferrow chat
          </Button>
        )}
        <Button variant="outline" size="xs" onClick={openCompose}>
          <Mail />
          Send email
        </Button>
      </div>
    </div>
  );
}
