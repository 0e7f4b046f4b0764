import { newId } from "common/new-id";
import { aiSettingsSchema } from "common/webmail-schemas";
import { type AiLabelRule, defaultAutoLabels } from "common/webmail-settings";

export type LabelSource = "learned" | "custom";
export type LabelRow = AiLabelRule & { id: string };

export interface LabelEdit {
  source: LabelSource;
  rows: LabelRow[];
}

/** Undefined stands for the built-in list. */
type StoredLabels = AiLabelRule[] | undefined;

export const toRow = (rule: AiLabelRule): LabelRow => ({ ...rule, id: newId() });

export const editOf = (stored: StoredLabels): LabelEdit => ({
  source: stored ? "custom" : "learned",
  rows: (stored ?? defaultAutoLabels).map(toRow),
});

export const labelsText = (rules: StoredLabels) => JSON.stringify(rules, ["name", "usecase"]);

export const isDirty = ({ source, rows }: LabelEdit, stored: StoredLabels) =>
  labelsText(source === "custom" ? rows : undefined) !== labelsText(stored);

export function labelsToStore({ source, rows }: LabelEdit): { labels?: AiLabelRule[]; problem?: string } {
  if (source === "learned") return {};
  const named = rows.filter(({ name }) => name.trim());
  if (named.length === 0) return { problem: "Add at least one label" };
  const { data, error } = aiSettingsSchema.shape.labels.safeParse(named);
  return error ? { problem: error.issues[0]?.message || "Invalid label list" } : { labels: data };
}
