/** A day to remember, as it travels between client and server. */
export interface Anniversary {
  id: number;
  revision: number;
  title: string;
  /** "yyyy-MM-dd"; for a lunar record the Gregorian date of the chosen lunar date. */
  date: string;
  calendar_type: "solar" | "lunar";
  lunar_year: number | null;
  lunar_month: number | null;
  lunar_day: number | null;
  lunar_is_leap: 0 | 1;
  category: "birthday" | "relationship" | "life" | "other";
  repeat_yearly: 0 | 1;
  /** How many days ahead it begins to remind; -1 for never. */
  reminder_days: -1 | 0 | 1 | 3 | 7;
  pinned: 0 | 1;
  note: string;
}

export const ANNIVERSARY_LIMITS = { title: 100, note: 2000 };

/** What names a lunar date. */
export type LunarFields = Pick<
  Anniversary,
  "calendar_type" | "lunar_year" | "lunar_month" | "lunar_day" | "lunar_is_leap"
>;

/** An occurrence that is near and not yet confirmed. */
export interface AnniversaryReminder extends LunarFields {
  reminder_id: number;
  /** The anniversary's. */
  id: number;
  title: string;
  days_remaining: number;
  /** "yyyy-MM-dd" */
  occurrence_date: string;
  /** Asks for a system notification. */
  notify: boolean;
}

export const ANNIVERSARY_CATEGORIES = [
  { key: "birthday", label: "生日", emoji: "🎂" },
  { key: "relationship", label: "爱情", emoji: "💗" },
  { key: "life", label: "生活", emoji: "🌱" },
  { key: "other", label: "其他", emoji: "✨" },
] as const satisfies { key: Anniversary["category"]; label: string; emoji: string }[];
