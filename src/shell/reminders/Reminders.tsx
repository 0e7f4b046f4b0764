import { useAuth } from "@/core/session";
import { classes, LAYERS } from "@/core/ui";
import { AiFollowupReminders } from "./AiFollowupReminders";
import { AnniversaryReminders } from "./AnniversaryReminders";

/** The cards in the lower corner. The two kinds stand in one column, so that none hides another. */
export default function Reminders() {
  const { user, token } = useAuth();
  // A page that waits for its user to sign in again has none to show.
  const userId = token ? user?.id : undefined;
  if (userId === undefined) return null;
  return (
    <div
      key={userId}
      style={{ zIndex: LAYERS.reminders.zIndex }}
      className={classes(
        "pointer-events-none fixed right-0 bottom-1 flex max-h-[calc(100dvh-1rem)] max-w-full flex-col gap-2 overflow-y-auto overscroll-contain p-4 empty:hidden",
        // On a phone they stand above the round button, leave some of the page to see, and make way for the keyboard
        // and for dialogs.
        "max-md:pointer-events-auto max-md:bottom-[calc(8.75rem+env(safe-area-inset-bottom))] max-md:max-h-[50dvh] max-md:[[data-mobile-keyboard-open=true]_&]:hidden max-md:[body:has([data-modal])_&]:hidden",
      )}
    >
      <AnniversaryReminders userId={userId} />
      <AiFollowupReminders />
    </div>
  );
}
