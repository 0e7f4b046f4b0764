import type { DouyinCollectorStatus, DouyinSyncResult } from "common/connectors";
import { get, post } from "./calls";

export const douyinFavorites = {
  status: () => get<DouyinCollectorStatus>("/integrations/douyin-favorites/status"),
  sync: (options: object) => post<DouyinSyncResult>("/integrations/douyin-favorites/sync", options),
};
