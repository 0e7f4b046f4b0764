import { newId } from "common/new-id";
import { aiSettingsSchema } from "common/webmail-schemas";
import { type AiLabelRule, defaultAutoLabels } from "common/webmail-settings";
import { changedFields } from "@/core/keep-known";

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
  /** As another device has stored them, where the same field was typed into here: the user is to choose. */
  theirs?: LabelRow[];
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

/** The same edit of the list that another device has stored since: only the fields that were touched here stay. */
export function moveOnto(edit: LabelEdit, stored: StoredLabels): LabelEdit {
  if (labelsText(edit.base) === labelsText(stored)) return edit;
  if (!isDirty(edit, edit.base)) return editOf(stored);
  if (!stored) return edit;
  const before = rowsOf(edit.base);
  const theirs = rowsOf(stored);
  const find = (rows: LabelRow[], { id }: LabelRow) => rows.find((row) => row.id === id);
  const isNew = (row: LabelRow) => !find(before, row);
  /** A rule that got another name there is known by its description. */
  const findTheirs = (rule: LabelRow) =>
    find(theirs, rule) ??
    theirs.find((row) => isNew(row) && row.usecase !== "" && row.usecase === rule.usecase);

  const changedTwice = [...(edit.theirs ?? [])];
  const kept = edit.rows.flatMap((row) => {
    const rule = find(before, row);
    if (!rule) return row;
    const changes = changedFields(rule, row);
    const their = findTheirs(rule);
    if (their) {
      const merged = { ...their, ...changes };
      const fields = ["name", "usecase"] as const;
      if (fields.some((field) => their[field] !== rule[field] && their[field] !== merged[field]))
        changedTwice.push(their);
      return merged;
    }
    return Object.keys(changes).length > 0 ? row : [];
  });
  const isKept = (row: LabelRow) =>
    kept.some((mine) => mine.id === row.id || labelsText([mine]) === labelsText([row]));
  const rows = [...kept, ...theirs.filter((row) => isNew(row) && !isKept(row))];
  return { ...edit, rows, base: stored, theirs: changedTwice };
}

export const keepOwn = (edit: LabelEdit): LabelEdit => ({ ...edit, theirs: undefined });

export const takeTheirs = ({ theirs = [], ...edit }: LabelEdit): LabelEdit => ({
  ...edit,
  rows: edit.rows.map((row) => theirs.findLast(({ id }) => id === row.id) ?? row),
});

/** What was typed while `sent` was being stored goes on from that. */
export function afterSave(now: LabelEdit, sent: LabelEdit, base: StoredLabels): LabelEdit {
  const names = new Map(sent.rows.map(({ id, name }) => [id, name.trim()]));
  return {
    ...keepOwn(now),
    base,
    rows: now.rows.map((row) => ({ ...row, id: names.get(row.id) || row.id })),
  };
}

export const lacksName = ({ name, usecase }: AiLabelRule) => !name.trim() && usecase.trim() !== "";
export const NAME_MISSING = "Add a name, or remove this label.";

export function labelsToStore({ source, rows, theirs }: LabelEdit): {
  labels?: AiLabelRule[];
  problem?: string;
} {
  if (source === "learned") return {};
  if (theirs?.length) return { problem: "Changed on another device too. Choose which text to keep first." };
  if (rows.some(lacksName)) return { problem: NAME_MISSING };
  const named = rows.filter(({ name }) => name.trim());
  if (named.length === 0) return { problem: "Add at least one label" };
  const { data, error } = aiSettingsSchema.shape.labels.safeParse(named);
  return error ? { problem: error.issues[0]?.message || "Invalid label list" } : { labels: data };
}
