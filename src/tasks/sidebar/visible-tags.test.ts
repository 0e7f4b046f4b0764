/*
 * Checks visibleTags on a small set of paths, with the resulting rows written as compact text.
 */
import { expect, it } from "vitest";
import { visibleTags } from "./visible-tags";

const tags = ["健康/运动", "工作", "工作/会议", "工作/会议/纪要", "工作室"].map((name, id) => ({
  id,
  name,
  color: "#94a3b8",
  count: 0,
  sort_order: id,
}));

/**
 * A dot stands for each level and a plus for children, so "工作/会议" at depth 1 with a child reads
 * "·会议+".
 */
const lines = (folded: string[]) =>
  visibleTags(tags, new Set(folded)).map(
    ({ label, depth, hasChildren }) => "·".repeat(depth) + label + (hasChildren ? "+" : ""),
  );

it("shows the tags as a tree, and one without a parent by its whole path", () => {
  expect(lines([])).toEqual(["健康/运动", "工作+", "·会议+", "··纪要", "工作室"]);
});

it("hides all that stands below a folded tag, and nothing that only begins like it", () => {
  expect(lines(["工作"])).toEqual(["健康/运动", "工作+", "工作室"]);
  expect(lines(["工作/会议"])).toEqual(["健康/运动", "工作+", "·会议+", "工作室"]);
});
