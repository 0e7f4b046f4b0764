import type { LucideIcon } from "lucide-react";
import { classes, IconButton, keepFocus } from "../../ui";

interface ToolButtonProps {
  label: string;
  icon: LucideIcon;
  size?: "sm" | "md";
  active?: boolean;
  disabled?: boolean;
  onClick(): void;
}

export function ToolButton({ label, icon: Icon, ...rest }: ToolButtonProps) {
  return (
    <IconButton label={label} onMouseDown={keepFocus} className="max-md:min-w-9 max-md:shrink!" {...rest}>
      <Icon size={16} />
    </IconButton>
  );
}

interface ColorButtonProps {
  label: string;
  icon: LucideIcon;
  size?: "sm" | "md";
  onPick(color: string): void;
}

/** The system's colour picker behind an icon. */
export function ColorButton({ label, icon: Icon, size, onPick }: ColorButtonProps) {
  // React reports every colour on the way to the chosen one.
  const listen = (input: HTMLInputElement | null) => {
    const pick = () => input && onPick(input.value);
    input?.addEventListener("change", pick);
    return () => input?.removeEventListener("change", pick);
  };
  return (
    <span
      title={label}
      className={classes(
        "relative inline-flex shrink-0 items-center justify-center rounded-md text-muted transition-colors focus-within:outline-2 focus-within:outline-accent hover:bg-hover hover:text-ink max-md:size-11",
        size === "sm" ? "size-6" : "size-8",
      )}
    >
      <Icon size={16} />
      <input
        ref={listen}
        type="color"
        aria-label={label}
        defaultValue="#c62f3b"
        className="absolute inset-0 size-full cursor-pointer opacity-0"
      />
    </span>
  );
}
