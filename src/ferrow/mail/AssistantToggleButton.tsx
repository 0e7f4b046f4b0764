import type { Ref } from "react";
import { useAddressKey } from "../core/address";
import { Button } from "../core/kit/Button";
import { useTheme } from "../core/theme";

interface AssistantToggleButtonProps {
  ref: Ref<HTMLButtonElement>;
  onClick(): void;
}

export function AssistantToggleButton({ ref, onClick }: AssistantToggleButtonProps) {
  const icon = useTheme().resolvedTheme === "dark" ? "white" : "black";
  // It would lie on the buttons of an open reply.
  if (useAddressKey("mode")) return null;
  return (
    <Button
      ref={ref}
      variant="outline"
      size="icon"
      title="Toggle AI Assistant"
      // On a phone the bar at the foot of the list would lie under it.
      className="fixed right-4 bottom-4 z-20 size-12 rounded-lg [body:has(.mail-list-management)_&]:max-md:bottom-16"
      onClick={onClick}
    >
      <img src={`/ferrow/${icon}-icon.svg`} alt="AI Assistant" width={22} height={22} />
    </Button>
  );
}
