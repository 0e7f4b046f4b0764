/*
 * Keeps one outcome message and shows it in a corner for three seconds. A newer outcome replaces
 * the older one and starts the time again.
 */
import { Check, X } from "lucide-react";
import { useEffect, useState } from "react";
import { LAYERS, Notice } from "@/core/ui";

const SHOWN_MS = 3000;

interface Outcome {
  kind: "success" | "error";
  message: string;
}

/** The latest outcome, for a while. */
export function useOutcome() {
  const [outcome, setOutcome] = useState<Outcome>();
  // Clearing the old timer keeps it from removing a newer message early. With no outcome there is
  // no timer, and `clearTimeout(undefined)` does nothing.
  useEffect(() => {
    const timer = outcome && setTimeout(() => setOutcome(undefined), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [outcome]);
  return [outcome, setOutcome] as const;
}

export const OutcomeNotice = ({ outcome }: { outcome?: Outcome }) => (
  <div aria-live="polite" style={LAYERS.toasts} className="pointer-events-none fixed right-4 bottom-4 ml-4">
    {outcome && (
      <Notice
        tone={outcome.kind === "success" ? "success" : "danger"}
        icon={outcome.kind === "success" ? <Check size={16} /> : <X size={16} />}
        className="shadow-floating"
      >
        {outcome.message}
      </Notice>
    )}
  </div>
);
