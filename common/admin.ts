import type { User } from "./account";

/** An account as administrators see it. */
export type AdminUser = Pick<User, "id" | "username" | "email" | "role" | "created_at">;

/** What the rooms count, over all accounts and without the trash. */
export type AdminTotal =
  "total_todos" | "total_notes" | "total_journals" | "total_events" | "total_habits" | "total_pomodoro";

export interface AdminStats extends Record<AdminTotal, number> {
  total_users: number;
  today_new_users: number;
  /** New accounts on each of the last days, the oldest first. */
  user_growth: { date: string; count: number }[];
}

/** Who did what. Never any content: only names of accounts and counts. */
export interface AdminAuditEntry {
  id: number;
  source: "admin" | "mail" | "agent";
  action: string;
  /** Both are empty once the account is deleted. */
  actor_display_name: string;
  actor_username: string;
  details: { target_username?: string; processed?: number; failed?: number };
  created_at: string;
}
