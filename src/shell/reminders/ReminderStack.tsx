import { AssistantRequests } from "../assistant/AssistantRequests";
import { AiFollowupReminders } from "./AiFollowupReminders";
import { AnniversaryReminders } from "./AnniversaryReminders";

/**
 * The cards in the lower corner, and what takes the work that they hand to the assistant. The cards of the two kinds
 * stand above each other, so that none hides another.
 */
export default function ReminderStack({ userId }: { userId: number }) {
  return (
    <>
      <AssistantRequests />
      <div className="pointer-events-none fixed right-0 bottom-1 z-[9998] flex max-h-[calc(100dvh-1rem)] flex-col items-end gap-2 overflow-y-auto p-4 max-md:bottom-[calc(4rem+env(safe-area-inset-bottom))] max-md:max-h-[calc(100dvh-5rem)]">
        <AnniversaryReminders key={`anniversaries ${userId}`} userId={userId} />
        <AiFollowupReminders key={`followups ${userId}`} />
      </div>
    </>
  );
}
