import type { DouyinCollectorStatus } from "common/connectors";
import type { Share } from "./shares";

/** Turns a shared public work into text. */
export interface DouyinService {
  status(user: number): DouyinCollectorStatus;
  /** Throws a `Refusal` when the work cannot be had. */
  read(user: number, share: Share): Promise<{ title: string; content: string }>;
}
