/*
 * Fetches figures about tasks for charts and summaries; the completion trend spans 30 days unless
 * told otherwise.
 */
import { get } from "./calls";

/** Statistics of tasks. */
export const stats = {
  summary: () => get("/stats/summary"),
  completionTrend: (days = 30) => get(`/stats/completion-trend?days=${days}`),
  listDistribution: () => get("/stats/list-distribution"),
  priorityDistribution: () => get("/stats/priority-distribution"),
  heatmap: () => get("/stats/heatmap"),
};
