import { useRef } from "react";
import { useLocation } from "react-router";
import { useAuth } from "@/core/session";
import { classes, LAYERS, type Place, useClearPlace } from "@/core/ui";
import { AiFollowupReminders } from "./AiFollowupReminders";
import { AnniversaryReminders } from "./AnniversaryReminders";

/** They stand as far from the one edge as from the other. */
function boxAt(cards: HTMLElement, place: Place) {
  const { top, bottom, height, left, right } = cards.getBoundingClientRect();
  const edge = Math.min(top, innerHeight - bottom);
  const start = place === "top" ? edge : innerHeight - edge - height;
  return { top: start, bottom: start + height, left, right };
}

export default function Reminders() {
  const { user, token } = useAuth();
  // A page that waits for its user to sign in again has none to show.
  const userId = token ? user?.id : undefined;
  return userId === undefined ? null : <Cards key={userId} userId={userId} />;
}

/** In the lower corner, or above what is being typed there. The two kinds share a column, so that none hides another. */
function Cards({ userId }: { userId: number }) {
  const column = useRef<HTMLDivElement>(null);
  const place = useClearPlace(column, { home: "bottom", boxAt, page: useLocation().pathname });
  return (
    <div
      ref={column}
      style={{ zIndex: LAYERS.reminders.zIndex, [place]: "var(--edge)" }}
      className={classes(
        "pointer-events-none fixed right-0 flex max-h-[calc(100dvh-1rem)] max-w-full flex-col gap-2 overflow-y-auto overscroll-contain p-4 [--edge:0.25rem] empty:hidden",
        // On a phone they stand above the round button, leave some of the page to see, and make way for the keyboard
        // and for dialogs.
        "max-md:pointer-events-auto max-md:[--edge:calc(8.75rem+env(safe-area-inset-bottom))] max-md:max-h-[50dvh] max-md:[[data-mobile-keyboard-open=true]_&]:hidden max-md:[body:has([data-modal])_&]:hidden",
      )}
    >
      <AnniversaryReminders userId={userId} />
      <AiFollowupReminders />
    </div>
  );
}
