import type { AgentAction } from "common/agent";
import type { StoredRun } from "../records";
import { UNKNOWN_OUTCOME } from "./endings";

/** A turn is a request with all versions of its answer. It has the id of the first. */
export const turnOf = ({ original, id }: StoredRun) => original ?? id;

/** What was written, also by steps that were cut off: they may have arrived outside. */
export const writesOf = (runs: StoredRun[]): AgentAction[] =>
  runs
    .flatMap(({ shown }) => shown.items)
    .filter(
      (item) =>
        item.type === "action" &&
        item.activity?.kind === "write" &&
        (item.status === "completed" || item.activity.output === UNKNOWN_OUTCOME),
    ) as AgentAction[];
