import type { ClientErrorReport } from "common/diagnostics";
import { authorizedFetch } from "../request";

export const diagnostics = {
  /** Sent so that it survives a reload of the page; the answer does not matter. */
  async reportClientError(report: ClientErrorReport): Promise<void> {
    await authorizedFetch("/client-errors", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify(report),
      keepalive: true,
    });
  },
};
