/*
 * Lists the accounts it is given, with name, address, role and day of registration. It neither
 * sorts nor cuts: `loadDashboard` has already put the newest first and limited their number.
 */
import type { AdminUser } from "common/admin";
import { formatDate } from "@/core/format/dates";
import { Badge } from "@/core/ui";
import { AdminSection } from "../frames";
import { UserInitial } from "../UserInitial";

/**
 * Without users the text stands alone, since `empty:hidden` takes the empty list out of the layout
 * and its gap. Any role but "admin" is shown as a plain user.
 */
export const NewestUsers = ({ users }: { users: AdminUser[] }) => (
  <AdminSection label="最近注册" title="最近注册">
    {users.length === 0 && <p className="py-8 text-center text-muted text-sm">暂无用户数据</p>}
    <ul className="flex flex-col gap-3 empty:hidden">
      {users.map(({ id, username, email, role, created_at }) => (
        <li key={id} className="flex items-center gap-3">
          <UserInitial username={username} />
          <div className="min-w-0 flex-1">
            <p className="truncate font-medium text-sm">{username}</p>
            <p className="truncate text-faint text-xs">{email || "-"}</p>
          </div>
          <div className="flex shrink-0 flex-col items-end gap-0.5">
            <Badge tone={role === "admin" ? "accent" : "plain"}>{role === "admin" ? "管理员" : "用户"}</Badge>
            <span className="text-faint text-xs tabular-nums">{formatDate(created_at, "yyyy/M/d")}</span>
          </div>
        </li>
      ))}
    </ul>
  </AdminSection>
);
