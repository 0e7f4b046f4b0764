/*
 * Draws a star: filled in amber when isFilled, otherwise a plain outline.
 */
import { Star } from "lucide-react";

export const StarIcon = ({ isFilled, size = 16 }: { isFilled: boolean; size?: number }) => (
  <Star size={size} className={isFilled ? "shrink-0 fill-amber-400 text-amber-500" : undefined} />
);
