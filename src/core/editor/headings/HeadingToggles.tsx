/*
 * Draws what the heading layout has measured and stored in the view, and keeps no state of its
 * own. A click changes the heading and lays the headings out again, and the new list in the store
 * then renders the buttons anew.
 */
import { ChevronDown, ChevronRight } from "lucide-react";
import { useStore } from "zustand";
import { classes, keepFocus } from "../../ui";
import { textOf } from "../document/text";
import type { EditorSession } from "../session";
import { toggleHeading } from "./folding";

/** A button beside every heading that folds what stands below it. */
export function HeadingToggles({ session }: { session: EditorSession }) {
  // The layout keeps the old array when nothing moved, so this selector causes no render then.
  const toggles = useStore(session.view, (view) => view.toggles);
  const hovered = useStore(session.view, (view) => view.hoveredHeading);
  return toggles.map(({ heading, top, collapsed }, index) => {
    const Icon = collapsed ? ChevronRight : ChevronDown;
    // On wide screens the button of an expanded heading stays transparent until heading or button
    // is hovered or the button is focused.
    const isActive = heading === hovered;
    return (
      <button
        // biome-ignore lint/suspicious/noArrayIndexKey: headings have no identity of their own
        key={index}
        type="button"
        aria-expanded={!collapsed}
        aria-label={`${collapsed ? "展开" : "折叠"}标题“${textOf(heading).trim() || "无标题"}”`}
        title={collapsed ? "展开标题内容" : "折叠标题内容"}
        data-active={isActive}
        style={{ top }}
        onMouseDown={keepFocus}
        onClick={() => toggleHeading(session, heading)}
        className={classes(
          "absolute right-0 z-1 flex print:hidden size-7 items-center justify-center rounded-md text-faint transition-opacity after:absolute hover:bg-hover hover:text-ink hover:opacity-100 focus-visible:opacity-100 max-md:opacity-100 max-md:after:-inset-2",
          isActive || collapsed ? "opacity-100" : "opacity-0",
        )}
      >
        <Icon size={16} />
      </button>
    );
  });
}
