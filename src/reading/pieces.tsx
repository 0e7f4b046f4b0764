/*
 * Holds small building blocks that the reading pages share: a row of choices, a book cover, a
 * titled panel and a quiet line for empty lists. They know nothing of the reading store and work
 * from their props; a cover alone keeps state, to remember a picture that failed.
 */
import { type ReactNode, useState } from "react";
import { classes } from "@/core/ui";

interface ChoicesProps<Value> {
  label: string;
  /**
   * A count of 0 is shown, since just undefined hides it. The label replaces the text for screen
   * readers.
   */
  options: readonly { value: Value; text: string; count?: number; label?: string }[];
  /**
   * Wider than Value on purpose of typing alone: a string that matches no option leaves the whole
   * row unpressed.
   */
  value: string;
  onChange(value: Value): void;
  /** Soft pills, or underlined words. */
  look?: "pill" | "line";
}

const CHOICE_LOOKS = {
  pill: "h-7 rounded-md px-2.5 hover:bg-hover aria-pressed:bg-accent-soft aria-pressed:text-accent",
  line: "h-9 border-transparent border-b-2 aria-pressed:border-accent aria-pressed:text-ink",
};

/** A row of buttons of which one is pressed. */
export function Choices<Value extends string>(props: ChoicesProps<Value>) {
  const { label, options, value, onChange, look = "pill" } = props;
  return (
    <fieldset
      aria-label={label}
      className={classes(
        "flex min-w-0 shrink-0 max-md:overflow-x-auto max-md:[scrollbar-width:none] md:flex-wrap",
        look === "pill" ? "gap-1" : "gap-x-5 shadow-[inset_0_-1px_var(--line)]",
      )}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          aria-label={option.label}
          aria-pressed={option.value === value}
          onClick={() => onChange(option.value)}
          className={classes(
            "-outline-offset-2 flex shrink-0 items-center justify-center gap-1.5 whitespace-nowrap text-muted text-sm transition-colors hover:text-ink aria-pressed:font-medium max-md:h-11 max-md:min-w-11",
            CHOICE_LOOKS[look],
          )}
        >
          {option.text}
          {option.count !== undefined && (
            <span className="font-normal text-faint text-xs tabular-nums">{option.count}</span>
          )}
        </button>
      ))}
    </fieldset>
  );
}

const TINTS = [
  "bg-accent-soft text-accent",
  "bg-success-soft text-success",
  "bg-warning-soft text-warning",
  "bg-hover text-muted",
];

/**
 * The same title gets the same tint on each render, with nothing stored. For "AB" the sum is 65 +
 * 66 = 131, and 131 % 4 = 3 picks the last tint; an empty title gets the first.
 */
const tintOf = (title: string) =>
  TINTS[[...title].reduce((sum, character) => sum + character.charCodeAt(0), 0) % TINTS.length];

interface CoverProps {
  title: string;
  address: string;
  alt?: string;
  /** Stands on the tile in place of the title. */
  text?: string;
  size?: keyof typeof COVER_SIZES;
}

/**
 * Cover looks its size up here and in TILE_TEXTS, so both need the same keys.
 */
const COVER_SIZES = { sm: "w-9", md: "w-16", lg: "w-20" };
const TILE_TEXTS = { sm: "p-0.5 text-[9px] leading-3", md: "p-1.5 text-xs", lg: "p-2 text-xs" };

/** The picture, or a tile with the title where there is none or it does not load. */
export function Cover({ title, address, alt = `${title}封面`, text = title, size = "md" }: CoverProps) {
  // Keeps the address that failed instead of a flag, so a new address is tried at once without a
  // reset.
  const [failed, setFailed] = useState("");
  const frame = classes("aspect-[5/7] shrink-0 self-start rounded-sm", COVER_SIZES[size]);
  if (address && address !== failed) {
    return (
      <img
        src={address}
        alt={alt}
        loading="lazy"
        referrerPolicy="no-referrer"
        onError={() => setFailed(address)}
        className={classes(frame, "bg-hover object-cover")}
      />
    );
  }
  // The tile is hidden from screen readers, and alt is not used for it. Its text loses a leading
  // mark in 【】 if something follows: "【套装】三体" becomes "三体", while "【三体】" stays whole, as the tile
  // would be blank otherwise.
  return (
    <span
      aria-hidden
      className={classes(
        frame,
        "flex items-center justify-center overflow-hidden border-current/25 border-l-2 text-center font-medium",
        TILE_TEXTS[size],
        tintOf(title),
      )}
    >
      {/* A tile has no room for a mark before the title. */}
      <span className="wrap-anywhere line-clamp-4 text-balance">{text.replace(/^【.*?】(?=.)/, "")}</span>
    </span>
  );
}

export const Panel = ({ title, children }: { title: string; children: ReactNode }) => (
  <section aria-label={title} className="min-w-0 rounded-lg border border-line p-4">
    <h2 className="mb-2 font-semibold">{title}</h2>
    {children}
  </section>
);

/** In place of a list that has nothing to show. */
export const QuietLine = ({ children }: { children: ReactNode }) => (
  <p className="px-4 py-12 text-center text-muted text-sm">{children}</p>
);
