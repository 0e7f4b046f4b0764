/*
 * Turns label names into small coloured icons, leaving out those that are no known category. The
 * plain form of a name picks both the look and the translated title, so the keys of LOOKS have to
 * match what plainLabelName returns.
 */
import { Bell, Briefcase, type LucideIcon, Star, StickyNote, Tag, User, Users, Zap } from "lucide-react";
import { plainLabelName } from "../../core/data/labels";
import { translate } from "../../locales";

/**
 * A Map finds only what is listed, where a plain object would also answer to a label called
 * "constructor".
 */
const LOOKS = new Map<string, [LucideIcon, string]>([
  ["important", [Zap, "#F59E0D"]],
  ["promotions", [Tag, "#F43F5E"]],
  ["personal", [User, "#39AE4A"]],
  ["updates", [Bell, "#8B5CF6"]],
  ["work", [Briefcase, "var(--faint)"]],
  ["forums", [Users, "#2563EB"]],
  ["notes", [StickyNote, "#D97706"]],
  ["starred", [Star, "#EAB308"]],
]);

/** Small overlapping squares for those of the label names that name a category. */
export function CategoryBadges({ labels }: { labels: string[] }) {
  // Repeated names are dropped first, because each label serves as the React key of its badge.
  const badges = [...new Set(labels)].flatMap((label) => {
    const look = LOOKS.get(plainLabelName(label));
    if (!look) return [];
    const [Icon, background] = look;
    const name = translate(`common.mailCategories.${plainLabelName(label)}`);
    return (
      <span
        key={label}
        role="img"
        aria-label={name}
        title={name}
        className="not-first:-ml-1.5 flex size-6 items-center justify-center rounded-md border-2 border-page text-white"
        style={{ background }}
      >
        <Icon className="size-3" />
      </span>
    );
  });
  // Without a badge this gives false, for which React draws nothing, not even an empty span.
  return badges.length > 0 && <span className="flex shrink-0">{badges}</span>;
}
