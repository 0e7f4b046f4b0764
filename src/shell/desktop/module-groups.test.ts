/*
 * Checks how stored preference texts become the sidebar's groups, and where a dragged key lands.
 * The first table runs against the real module list, so a change to the modules or their groups
 * has to be repeated here.
 */
import { expect, test } from "vitest";
import { DESKTOP_NAV_MODULES } from "@/core/navigation";
import { groupModules, moveKey, orderModules } from "./module-groups";

/**
 * Chains both steps as the sidebar does and writes each group as one line.
 */
const shown = (order: string, hidden: string) =>
  groupModules(orderModules(DESKTOP_NAV_MODULES, order), hidden).map(
    ({ label, modules }) => `${label}: ${modules.map(({ key }) => key).join(" ")}`,
  );

const DEFAULT = [
  "Agent: agent",
  "任务与日程: todos matrix calendar anniversaries habits",
  "笔记: notes cloud-notes",
  "邮箱: mail",
  "读书: reading",
  "知识: knowledge-bases knowledge",
  "工具: passwords",
];

// In the last case "passwords" comes first in the stored order, yet its group stays last: the
// order counts only within a group. Mail disappears with its only module.
test.each([
  { why: "nothing readable is stored", order: "?", hidden: "{}", expected: DEFAULT },
  { why: "the stored order names no module", order: '["gone"]', hidden: '["gone"]', expected: DEFAULT },
  {
    why: "an order crosses the groups and some are hidden",
    order: '["passwords","habits",3,"knowledge","todos"]',
    hidden: '["mail","calendar"]',
    expected: [
      "Agent: agent",
      "任务与日程: habits todos matrix anniversaries",
      "笔记: notes cloud-notes",
      "读书: reading",
      "知识: knowledge knowledge-bases",
      "工具: passwords",
    ],
  },
])("sidebar when $why", ({ order, hidden, expected }) => {
  expect(shown(order, hidden)).toEqual(expected);
});

// Moving down lands behind the target, moving up lands before it.
test.each([
  { moved: "a", target: "c", expected: ["b", "c", "a", "d"] },
  { moved: "d", target: "b", expected: ["a", "d", "b", "c"] },
  { moved: "a", target: "a", expected: undefined },
  { moved: "a", target: "x", expected: undefined },
  { moved: "x", target: "a", expected: undefined },
])("$moved dropped on $target", ({ moved, target, expected }) => {
  expect(moveKey(["a", "b", "c", "d"], moved, target)).toEqual(expected);
});
