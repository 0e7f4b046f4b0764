/*
 * Names the roles and finds users by part of their username or email, ignoring case; a blank
 * search keeps everyone.
 */
import type { AdminUser } from "common/admin";

export const ROLE_LABELS = { user: "普通用户", admin: "管理员" } as const;

export function usersMatching(users: AdminUser[], search: string) {
  if (!search.trim()) return users;
  const term = search.toLowerCase();
  return users.filter(({ username, email }) =>
    [username, email].some((text) => text?.toLowerCase().includes(term)),
  );
}
