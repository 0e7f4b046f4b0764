import type { ClientErrorReport } from "common/diagnostics";
import type { Backend } from "../core/backend";
import { EVERYONE, type Stored } from "../core/data";
import { defineKind } from "../core/kinds";

interface ClientError extends Stored, ClientErrorReport {
  user_id: number | null;
}
export const CLIENT_ERROR = defineKind<ClientError>("client_error");

const REPORTS_KEPT = 300;

export function createClientErrors({ data }: Backend) {
  const errors = data.collection(CLIENT_ERROR);
  return {
    keep: (user_id: number | null, report: ClientErrorReport) =>
      data.transaction(() => {
        errors.insert(EVERYONE, { ...report, user_id });
        for (const { id } of errors.list(EVERYONE).slice(0, -REPORTS_KEPT)) errors.remove(EVERYONE, id);
      }),
    /** A message may quote what the user wrote. */
    removeOf(user: number) {
      for (const { id, user_id } of errors.list(EVERYONE)) if (user_id === user) errors.remove(EVERYONE, id);
    },
  };
}
