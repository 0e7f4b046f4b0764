/*
 * Lets the user choose a habit's icon and colour from two fixed lists behind a button that folds
 * them away. The choice belongs to the parent, which gets each pick through `onChange` and passes
 * the new look back; only the open state lives here.
 */
import type { Habit } from "common/habits";
import { Check, ChevronDown } from "lucide-react";
import { useState } from "react";
import { IconButton } from "@/core/ui";
import { HabitBadge } from "./pieces";

/**
 * Each entry is also its React key, so the list must hold no duplicates. The first one is the
 * default icon, which makes the order matter.
 */
const HABIT_ICONS = [
  "📚",
  "✍️",
  "🏃",
  "💪",
  "🧘",
  "💧",
  "🌅",
  "🍎",
  "😴",
  "🎯",
  "🎸",
  "💻",
  "🎨",
  "🌱",
  "⏰",
] as const;
/**
 * The same holds here: entries stay unique, and the first is the default colour.
 */
const HABIT_COLORS = [
  "#4776e6",
  "#e36f4a",
  "#5b8c6f",
  "#d49a32",
  "#8064a9",
  "#c75b7a",
  "#3d96a5",
  "#78994a",
  "#c86d35",
  "#6268a8",
] as const;

type Look = Pick<Habit, "icon" | "color">;

/**
 * Taken from the heads of both lists, so the look of a new habit is one that the picker can show
 * as chosen.
 */
export const FIRST_LOOK: Look = { icon: HABIT_ICONS[0], color: HABIT_COLORS[0] };

/**
 * A pick reports only the property that changed, so the parent has to merge it. The active entry
 * is found by exact text; an icon or colour that isn't in the lists still shows in the badge, but
 * marks no entry.
 */
export function HabitLook({
  icon,
  color,
  startsOpen,
  onChange,
}: Look & { startsOpen: boolean; onChange(look: Partial<Look>): void }) {
  // `startsOpen` counts only on mounting. After that the button alone decides.
  const [isOpen, setOpen] = useState(startsOpen);
  const legend = "mb-1 font-medium text-muted text-sm";
  return (
    <>
      <button
        type="button"
        aria-expanded={isOpen}
        className="group flex items-center gap-3 rounded-lg pr-2 transition-colors hover:bg-hover"
        onClick={() => setOpen(!isOpen)}
      >
        <HabitBadge icon={icon} color={color} />
        图标与颜色
        <ChevronDown
          size={16}
          className="ml-auto text-faint transition-transform group-aria-expanded:rotate-180"
        />
      </button>
      {isOpen && (
        <>
          <fieldset className="flex flex-wrap gap-1 text-xl">
            <legend className={legend}>图标</legend>
            {HABIT_ICONS.map((each) => (
              <IconButton
                key={each}
                label={`图标 ${each}`}
                active={each === icon}
                onClick={() => onChange({ icon: each })}
              >
                {each}
              </IconButton>
            ))}
          </fieldset>
          <fieldset className="flex flex-wrap gap-1">
            <legend className={legend}>标记颜色</legend>
            {HABIT_COLORS.map((each) => (
              <IconButton
                key={each}
                label={`颜色 ${each}`}
                active={each === color}
                onClick={() => onChange({ color: each })}
              >
                <span
                  className="flex size-6 items-center justify-center rounded-full text-white"
                  style={{ background: each }}
                >
                  {each === color && <Check size={14} />}
                </span>
              </IconButton>
            ))}
          </fieldset>
        </>
      )}
    </>
  );
}
