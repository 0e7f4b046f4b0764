import type { MaintenanceReminder } from "common/knowledge-bases";

const KNOWLEDGE_BASE_VIEWS = ["knowledge", "maintenance", "wiki", "graph", "rules", "trash"] as const;

export type View = (typeof KNOWLEDGE_BASE_VIEWS)[number];

/** Views that have moved to the preparation page, with their names there. */
const MOVED_VIEWS = new Map([
  ["sources", "inbox"],
  ["jobs", "pending"],
  ["organize", "organizing"],
]);

/** Leaves out the keys without a value. */
export const toQuery = (keys: Record<string, string | number | null | undefined>) =>
  String(
    new URLSearchParams(
      Object.entries(keys).flatMap(([key, value]) => (value ? [[key, String(value)]] : [])),
    ),
  );

/** An id of 0 means none. */
export function readQuery(query: string) {
  const keys = new URLSearchParams(query);
  const baseId = Number(keys.get("base")) || 0;
  const stage = MOVED_VIEWS.get(keys.get("view") ?? "");
  return {
    baseId,
    pageId: Number(keys.get("page")) || 0,
    view: KNOWLEDGE_BASE_VIEWS.find((view) => view === keys.get("view")) ?? "knowledge",
    movedTo:
      stage && `/knowledge?${toQuery({ view: stage, legacy_base: baseId, legacy_job: keys.get("job") })}`,
  };
}

/** Opens a reminder's source on the preparation page, aimed at the page that cites it. */
export const reworkAddress = ({ source_id, source_scope, page_id }: MaintenanceReminder, baseId: number) =>
  `/knowledge?${toQuery({
    [source_scope === "global" ? "source" : "legacy_source"]: source_id,
    base: baseId,
    target_page: page_id,
    view: "inbox",
  })}`;
