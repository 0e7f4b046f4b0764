import { expect, it } from "vitest";
import { quickAddOf, templateOf } from "./templates";

const monday = new Date(2025, 2, 3, 10);
const friday = new Date(2025, 2, 7, 10);

it.each([
  ["tomorrow", "2025-03-04", true, { quickAddDate: "2025-03-08", quickAddDateSet: true }],
  ["in a week", "2025-03-10", true, { quickAddDate: "2025-03-14", quickAddDateSet: true }],
  ["in three days", "2025-03-06", true, { quickAddDate: "", quickAddDateSet: false }],
  ["a day that does not count", "2025-03-03", false, { quickAddDate: "", quickAddDateSet: false }],
])(
  "a template saved on Monday for %s dates a task of Friday",
  (_case, quickAddDate, quickAddDateSet, expected) => {
    const template = templateOf(
      {
        quickAddText: " 交周报 #工作 ",
        quickAddImportance: "high",
        quickAddUrgency: "low",
        quickAddListId: 3,
        quickAddTags: ["汇报"],
        quickAddDate,
        quickAddDateSet,
      },
      "周报",
      monday,
    );
    expect(quickAddOf(template, friday)).toEqual({
      quickAddText: "交周报 #工作",
      quickAddImportance: "high",
      quickAddUrgency: "low",
      quickAddListId: 3,
      quickAddTags: ["汇报"],
      ...expected,
    });
  },
);
