/*
 * Checks the length and both ends of the heatmap's window, and the limits between its shades.
 */
import { expect, test } from "vitest";
import { heatmapDays, shadeOf } from "./heatmap-days";

test("sixteen weeks end today, on the user's own clock", () => {
  const heatmap = [
    { date: "2026-03-08", count: 3 },
    { date: "2025-11-17", count: 5 },
    { date: "2025-11-16", count: 9 },
  ];
  // Index 0 lies 111 days before today, so 2025-11-16 is one day too old and its nine notes drop
  // out.
  const days = heatmapDays(heatmap, "2026-03-08");
  expect(days).toHaveLength(112);
  expect(days.at(-1)).toEqual({ date: "2026-03-08", count: 3 });
  expect(days[0]).toEqual({ date: "2025-11-17", count: 5 });
  expect(days.filter(({ count }) => count > 0)).toHaveLength(2);
  expect([0, 1, 2, 3, 4, 40].map(shadeOf)).toEqual([0, 1, 2, 2, 3, 3]);
});
