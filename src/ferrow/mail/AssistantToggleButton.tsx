import { useAddressKey } from "../core/address";
import { Button } from "../core/kit/Button";
import { useTheme } from "../core/theme";

export function AssistantToggleButton({ onClick }: { onClick(): void }) {
  const icon = useTheme().resolvedTheme === "dark" ? "white" : "black";
  // It would lie on the buttons of an open reply.
  if (useAddressKey("mode")) return null;
  return (
    <Button
      variant="outline"
      size="icon"
      title="Toggle AI Assistant"
      className="fixed right-4 bottom-4 z-20 size-12 rounded-lg"
      onClick={onClick}
    >
      <img src={`/ferrow/${icon}-icon.svg`} alt="AI Assistant" width={22} height={22} />
    </Button>
  );
}
