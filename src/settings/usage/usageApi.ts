/*
 * Requests for usage settings and reports. Reads bypass the HTTP cache, and each write returns the
 * settings that the server answers with.
 */
import { SETTINGS_CHANGED, type UsageReport, type UsageSettings } from "common/usage";
import { request } from "@/core/api";

const read = <Answer>(path: string) => request<Answer>(path, { cache: "no-store" });

/**
 * The zone's slash has to be encoded: 30 days in Asia/Shanghai give
 * days=30&time_zone=Asia%2FShanghai.
 */
function reportQuery(days: number) {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  return `days=${days}&time_zone=${encodeURIComponent(timeZone)}`;
}

async function write(method: string, path: string, body?: object) {
  const settings = await request<UsageSettings>(path, { method, body: JSON.stringify(body) });
  // A rejected request leaves before this, so listeners hear of successful writes only.
  window.dispatchEvent(new Event(SETTINGS_CHANGED));
  return settings;
}

export const usageApi = {
  settings: () => read<UsageSettings>("/usage/settings"),
  report: (days: number) => read<UsageReport>(`/usage/insights?${reportQuery(days)}`),
  aggregateReport: (days: number) => read<UsageReport>(`/usage/admin/insights?${reportQuery(days)}`),
  setEnabled: (enabled: boolean) => write("PUT", "/usage/settings", { enabled }),
  clear: () => write("DELETE", "/usage/events"),
};
