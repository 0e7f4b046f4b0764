/*
 * Draws a turning loader icon that assistive technology announces as a status.
 */
import { LoaderCircle } from "lucide-react";

export function Spinner({ size = 18, label = "加载中" }: { size?: number; label?: string }) {
  return <LoaderCircle role="status" aria-label={label} size={size} className="shrink-0 animate-spin" />;
}
