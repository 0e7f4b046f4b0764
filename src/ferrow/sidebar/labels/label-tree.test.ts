/*
 * Checks how arrangeLabels orders, names and counts its nodes. Labels are made from bare names,
 * with "#" before the name as id, and outline turns the nodes into lines, so one comparison covers
 * order, nesting, shown name and chosen label.
 */
import type { MailLabel } from "common/webmail";
import { expect, test } from "vitest";
import { arrangeLabels, type LabelTreeNode } from "./label-tree";

const labelsNamed = (...names: string[]) =>
  names.map((name): MailLabel => ({ id: `#${name}`, name, type: "user" }));

/** Each node as its shown name and the label that a click chooses. */
const outline = (nodes: LabelTreeNode[], indent = ""): string[] =>
  nodes.flatMap(({ name, label, children }) => [
    `${indent}${name} ${label?.id ?? "-"}`,
    ...outline(children, "  "),
  ]);

test("groups come first and sorted, then plain labels, then those in brackets", () => {
  const labels = labelsNamed(
    "Family",
    "Work",
    "Work/Projects",
    "Work/Reports/Weekly",
    "Receipts/Shops",
    "[Archive]/Old",
    "[Misc]",
    "a/",
  );
  // "Receipts" is no label, hence the "-". Only the first "/" divides, "a/" has nothing behind it
  // and stays plain, and brackets count for more than a "/".
  expect(outline(arrangeLabels(labels, []))).toEqual([
    "Receipts -",
    "  Shops #Receipts/Shops",
    "Work #Work",
    "  Projects #Work/Projects",
    "  Reports/Weekly #Work/Reports/Weekly",
    "Family #Family",
    "a/ #a/",
    "Other -",
    "  Archive/Old #[Archive]/Old",
    "  Misc #[Misc]",
  ]);
});

test("counts are found whatever the case, and children show their group's", () => {
  const counts = [
    { label: "work", count: 5 },
    { label: "Work/Projects", count: 2 },
  ];
  // "Work/Projects" shows the 5 of "work", not its own 2.
  expect(arrangeLabels(labelsNamed("Work/Projects", "Family"), counts)).toMatchObject([
    { count: 5, children: [{ count: 5 }] },
    { count: 0 },
  ]);
});

test("a Microsoft mailbox has a flat list", () => {
  const nodes = arrangeLabels(labelsNamed("Work/Projects", "Work"), [], "microsoft");
  expect(outline(nodes)).toEqual(["Work/Projects #Work/Projects", "Work #Work"]);
});
