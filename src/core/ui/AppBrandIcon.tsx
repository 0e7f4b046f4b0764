/*
 * Draws the mascot at 48 by 48 pixels; a caller's attributes override these defaults, but its
 * class is combined with `app-brand-icon` and does not replace it.
 */
import type { ImgHTMLAttributes } from "react";
import { classes } from "./classes";

/** Tavi, the mascot. */
export function AppBrandIcon({ className, ...rest }: ImgHTMLAttributes<HTMLImageElement>) {
  return (
    <img
      src="./icons/tavi-192.png"
      alt="Tavi · 我的Quorvane"
      width={48}
      height={48}
      draggable={false}
      decoding="async"
      data-app-brand-icon
      {...rest}
      className={classes("app-brand-icon", className)}
    />
  );
}
