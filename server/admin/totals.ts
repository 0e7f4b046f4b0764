import type { AdminTotal } from "common/admin";
import type { Backend } from "../core/backend";
import type { Stored } from "../core/data";
import type { Kind } from "../core/kinds";
import { defineTable } from "../core/tables";

const TOTALS = defineTable<{ total: AdminTotal; count(backend: Backend): number }>();

/** A row for a room: its records of this kind count towards a total of the dashboard, unless they are in the trash. */
export const countedAs = <T extends Stored & { deleted_at?: string | null }>(
  total: AdminTotal,
  kind: Kind<T>,
) =>
  TOTALS.row({
    total,
    count({ data }) {
      const records = data.collection(kind);
      return records.owners().flatMap((owner) => records.list(owner).filter((one) => !one.deleted_at)).length;
    },
  });

export function countTotals(backend: Backend) {
  const totals: Record<AdminTotal, number> = {
    total_todos: 0,
    total_notes: 0,
    total_journals: 0,
    total_events: 0,
    total_habits: 0,
    total_pomodoro: 0,
  };
  for (const { total, count } of TOTALS.rows(backend)) totals[total] += count(backend);
  return totals;
}
