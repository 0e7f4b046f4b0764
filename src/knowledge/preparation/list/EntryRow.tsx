import { memo } from "react";
import { Checkbox, classes, Spinner } from "@/core/ui";
import { cardLine, ENTRY_KIND_LABELS, JOB_STATUS_LABELS, sourceLine } from "../rules/labels";
import { entryKey, type PreparationEntry } from "../rules/stages";
import { useIsActing, usePreparation, usePreparationStore } from "../state/PreparationProvider";
import type { PreparationState } from "../state/page";

export const ROW_HEIGHT = 56;

function lineOf({ kind, id, record }: PreparationEntry, state: PreparationState) {
  if (kind === "source") return sourceLine(record, state.cardsBySource.get(id)?.length ?? 0);
  return kind === "card" ? cardLine(record, state.bases) : JOB_STATUS_LABELS[record.status];
}

export const EntryRow = memo((entry: PreparationEntry) => {
  const { kind, id, title, record } = entry;
  const store = usePreparationStore();
  const isActing = useIsActing();
  const isManaging = usePreparation((state) => state.isManaging);
  const isTicked = usePreparation((state) => state.ticked.has(entryKey(entry)));
  const isOpen = usePreparation(
    (state) => kind !== "job" && id === (kind === "source" ? state.sourceId : state.cardId),
  );
  const line = usePreparation((state) => lineOf(entry, state));
  const hasFailed = (kind === "source" ? record.parse_status : record.status) === "failed";

  function open() {
    if (kind === "job") store.openJob(record);
    else if (kind === "source") store.navigate({ stage: "inbox", sourceId: id });
    else store.navigate({ stage: store.getState().stage, cardId: id });
  }

  return (
    <li
      data-entry={kind}
      style={{ height: ROW_HEIGHT }}
      className={classes(
        "flex rounded-md transition-colors",
        isOpen ? "bg-accent-soft" : "hover:bg-hover active:bg-pressed",
      )}
    >
      {isManaging && (
        <Checkbox
          aria-label={`选择${ENTRY_KIND_LABELS[kind]}：${title}`}
          className="justify-center md:pl-2.5"
          checked={isTicked}
          disabled={isActing}
          onChange={(checked) => store.tick([entry], checked)}
        />
      )}
      <button
        type="button"
        title={title}
        aria-current={isOpen || undefined}
        disabled={isActing}
        className="flex min-w-0 flex-1 items-center gap-2 rounded-md px-2.5 text-left -outline-offset-2 disabled:opacity-60"
        onClick={open}
      >
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{title}</span>
          <span
            className={classes("mt-0.5 block truncate text-xs", hasFailed ? "text-warning" : "text-muted")}
          >
            {line}
          </span>
        </span>
        {kind === "job" && record.status === "running" && (
          <span aria-hidden className="text-accent">
            <Spinner size={14} />
          </span>
        )}
      </button>
    </li>
  );
});
