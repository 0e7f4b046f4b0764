/*
 * Fetches the parts of the dashboard side by side and picks the newest accounts from the full
 * list.
 */
import { api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { logFailure } from "../logFailure";

const AUDIT_ENTRIES = 20;
const NEWEST_USERS = 5;

/** The page stands without the audit, and says why it is missing. */
export async function loadDashboard() {
  // The audit turns its own failure into a value, so only the counts or the users can make
  // `Promise.all` reject. `logFailure` then logs the error and throws it on to the caller.
  const [stats, users, audit] = await Promise.all([
    api.admin.getAdminStats(),
    api.admin.getUsers(),
    api.admin.getAudit(AUDIT_ENTRIES).then(
      (entries) => ({ entries, error: "" }),
      (error) => ({ entries: [], error: messageOf(error, "审计记录加载失败") }),
    ),
  ]).catch(logFailure("Failed to load dashboard data"));
  const newestUsers = users
    .toSorted((first, second) => Date.parse(second.created_at) - Date.parse(first.created_at))
    .slice(0, NEWEST_USERS);
  return { stats, newestUsers, audit };
}
