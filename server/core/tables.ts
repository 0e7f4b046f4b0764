import type { Backend } from "./backend";

export interface GivenRow {
  table: object;
  row: unknown;
}

/**
 * A registry: lets a room call on rooms that it must not import, because they import it. It exports the table, they list
 * `table.row(…)` in the `rows` of their `Room`, and it reads `table.rows(backend)` when it needs them.
 */
export function defineTable<Row>() {
  const table = {
    row: (row: Row): GivenRow => ({ table, row }),
    /** In the order of the rooms. */
    rows: (backend: Backend): Row[] =>
      backend.rooms
        .flatMap(({ rows = [] }) => rows)
        .filter((given) => given.table === table)
        .map(({ row }) => row as Row),
  };
  return table;
}
