import { newId } from "common/new-id";
import { aiSettingsSchema } from "common/webmail-schemas";
import { type AiLabelRule, defaultAutoLabels } from "common/webmail-settings";

export type LabelSource = "learned" | "custom";

/** The id is the name under which the rule is stored. It stays while another name is being typed. */
export type LabelRow = AiLabelRule & { id: string };

/** Undefined stands for the built-in list. */
type StoredLabels = AiLabelRule[] | undefined;

export interface LabelEdit {
  source: LabelSource;
  rows: LabelRow[];
  /** What was stored when the edit began. */
  base: StoredLabels;
}

const toRow = (rule: AiLabelRule): LabelRow => ({ ...rule, id: rule.name });
const rowsOf = (stored: StoredLabels = defaultAutoLabels) => stored.map(toRow);

export const newRow = (): LabelRow => ({ name: "", usecase: "", id: newId() });
export const defaultRows = () => defaultAutoLabels.map((rule) => ({ ...rule, id: newId() }));

export const editOf = (base: StoredLabels): LabelEdit => ({
  source: base ? "custom" : "learned",
  rows: rowsOf(base),
  base,
});

const labelsText = (rules: StoredLabels) => JSON.stringify(rules, ["name", "usecase"]);

export const isDirty = ({ source, rows }: LabelEdit, stored: StoredLabels) =>
  labelsText(source === "custom" ? rows : undefined) !== labelsText(stored);

/** The same edit of the list that another device has stored since: only the rows that were touched here stay. */
export function moveOnto(edit: LabelEdit, stored: StoredLabels): LabelEdit {
  if (!stored || labelsText(edit.base) === labelsText(stored)) return edit;
  const before = rowsOf(edit.base);
  const find = (rows: LabelRow[], { id }: LabelRow) => rows.find((row) => row.id === id);
  const isTouched = (row: LabelRow) => {
    const rule = find(before, row);
    return !rule || labelsText([rule]) !== labelsText([row]);
  };
  const kept = edit.rows.flatMap((row) => (isTouched(row) ? row : (find(rowsOf(stored), row) ?? [])));
  const added = rowsOf(stored).filter((row) => !find(before, row) && !find(edit.rows, row));
  return { ...edit, rows: [...kept, ...added], base: stored };
}

export function labelsToStore({ source, rows }: LabelEdit): { labels?: AiLabelRule[]; problem?: string } {
  if (source === "learned") return {};
  const named = rows.filter(({ name }) => name.trim());
  if (named.length === 0) return { problem: "Add at least one label" };
  const { data, error } = aiSettingsSchema.shape.labels.safeParse(named);
  return error ? { problem: error.issues[0]?.message || "Invalid label list" } : { labels: data };
}
