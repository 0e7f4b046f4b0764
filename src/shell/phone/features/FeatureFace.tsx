/*
 * Draws a feature's icon above a label that is cut off when too long. Tiles, system buttons and
 * the dragged copy share it, so they look alike.
 */
import type { LucideIcon } from "lucide-react";

/** A tile that can be pressed as a whole. */
export const PRESSABLE_TILE =
  "flex h-19 items-center justify-center rounded-lg transition-colors hover:bg-hover active:bg-pressed";

export function FeatureFace({ icon: Icon, label }: { icon: LucideIcon; label: string }) {
  return (
    <span className="flex w-full min-w-0 flex-col items-center gap-1.5">
      <Icon size={22} className="text-muted" />
      <span className="max-w-full truncate px-1 text-ink text-sm">{label}</span>
    </span>
  );
}
