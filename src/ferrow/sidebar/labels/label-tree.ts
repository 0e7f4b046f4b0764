/*
 * Turns the flat list of labels into groups with children, and gives each node a count that is
 * looked up by name, not by id. The input is not changed, and apart from the sorted groups its
 * order is kept.
 */
import { groupBy } from "common/groupBy";
import type { LabelCount, MailConnection, MailLabel } from "common/webmail";

export interface LabelTreeNode {
  name: string;
  /** Absent for a group that is no label itself. */
  label?: MailLabel;
  count: number;
  children: LabelTreeNode[];
}

/**
 * The "/" needs another character on both sides: "Work/Projects" is nested, "a/" and "a//b" are
 * not.
 */
const isNested = ({ name }: MailLabel) => /[^/]\/[^/]/.test(name);
const isBracketed = ({ name }: MailLabel) => /\[.*\]/.test(name);
/**
 * Only for names with a "/": without one, indexOf gives -1 and "Work" would become "Wor".
 */
const groupName = ({ name }: MailLabel) => name.slice(0, name.indexOf("/"));

/** One level deep: groups by what stands before the first "/", then plain labels, then those in brackets. */
export function arrangeLabels(
  labels: MailLabel[],
  counts: LabelCount[],
  providerId?: MailConnection["providerId"],
): LabelTreeNode[] {
  const countOf = (name: string) =>
    counts.find(({ label }) => label.toLowerCase() === name.toLowerCase())?.count ?? 0;
  // By default the count is sought under the shown name. Children must be given theirs, as a
  // shortened "Projects" would not be found.
  const leaf = (label: MailLabel, name = label.name, count = countOf(name)) => ({
    name,
    label,
    count,
    children: [],
  });
  if (providerId === "microsoft") return labels.map((label) => leaf(label));

  const groupNames = new Set(labels.filter(isNested).map(groupName));
  // "Work" is left out here if "Work/Projects" exists, since it becomes the label of that group.
  const listed = labels.filter(({ name }) => !groupNames.has(name));
  const unbracketed = listed.filter((label) => !isBracketed(label));
  const bracketed = listed.filter(isBracketed);

  function group(name: string, members: MailLabel[], shorten: (name: string) => string) {
    const count = countOf(name);
    return { name, count, children: members.map((member) => leaf(member, shorten(member.name), count)) };
  }

  // For "Work" the slice starts at 5, which leaves "Reports/Weekly" of "Work/Reports/Weekly".
  const groups = [...groupBy(unbracketed.filter(isNested), groupName)]
    .map(([name, members]) => ({
      ...group(name, members, (whole) => whole.slice(name.length + 1)),
      label: labels.find((label) => label.name === name),
    }))
    .sort((one, other) => one.name.localeCompare(other.name));
  const plain = unbracketed.filter((label) => !isNested(label)).map((label) => leaf(label));
  const other =
    bracketed.length > 0 ? [group("Other", bracketed, (whole) => whole.replace(/[[\]]/g, ""))] : [];
  return [...groups, ...plain, ...other];
}

export const nodeKey = ({ label, name }: LabelTreeNode) => label?.id ?? `group-${name}`;
