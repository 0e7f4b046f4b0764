import { isRecord } from "common/json";

/** Whether a mail was refused since an earlier text of it has gone out, whose answer was lost. */
export const hasGoneBefore = (error: unknown) =>
  isRecord(error) && error.status === 409 && error.current === undefined;
