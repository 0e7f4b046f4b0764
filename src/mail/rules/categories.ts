/**
 * The mail categories with their keys, labels and chip colours for the light and the dark theme.
 */
export const MAIL_CATEGORIES = [
  { key: "work", label: "工作", chip: "bg-blue-50 text-blue-700 dark:bg-blue-400/15 dark:text-blue-300" },
  {
    key: "personal",
    label: "个人",
    chip: "bg-emerald-50 text-emerald-700 dark:bg-emerald-400/15 dark:text-emerald-300",
  },
  { key: "ad", label: "推广", chip: "bg-amber-50 text-amber-800 dark:bg-amber-400/15 dark:text-amber-300" },
  {
    key: "notification",
    label: "通知",
    chip: "bg-violet-50 text-violet-700 dark:bg-violet-400/15 dark:text-violet-300",
  },
  { key: "finance", label: "财务", chip: "bg-red-50 text-red-700 dark:bg-red-400/15 dark:text-red-300" },
  { key: "social", label: "社交", chip: "bg-pink-50 text-pink-700 dark:bg-pink-400/15 dark:text-pink-300" },
];

/**
 * Undefined for a missing or unknown key, so callers need a fallback: listTitle shows the key
 * itself, such as “other”.
 */
export const categoryOf = (key?: string) => MAIL_CATEGORIES.find((category) => category.key === key);
