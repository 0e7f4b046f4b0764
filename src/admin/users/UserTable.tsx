/*
 * Lays out the users it is given, one row each, and passes the whole user back when a row's role
 * or delete button is pressed. It keeps no state and neither filters nor sorts: the caller decides
 * which users appear and what the text for an empty list says.
 */
import type { AdminUser } from "common/admin";
import { ShieldCheck, Trash2 } from "lucide-react";
import { formatDate } from "@/core/format/dates";
import { Badge, IconButton } from "@/core/ui";
import { UserInitial } from "../UserInitial";
import { ROLE_LABELS } from "./user-rules";

interface UserTableProps {
  /**
   * Shown in the order given. `id` is the row key, so it has to be unique in the list.
   */
  users: AdminUser[];
  /** Stands in place of the rows when there are none. */
  emptyText: string;
  /**
   * Both callbacks just name the user concerned; confirming and saving are up to the caller.
   */
  onChangeRole(user: AdminUser): void;
  onDelete(user: AdminUser): void;
}

/**
 * Must keep the order and number of the cells in a row, six of each; the length is also the span
 * of the empty row. In a narrow window the headings are left to screen readers, and the cells take
 * places in three columns: name and ID on the first line, email on the second, role and date on
 * the third, with the buttons at the right across the last two.
 */
const COLUMNS = ["ID", "用户名", "邮箱", "角色", "注册时间", "操作"];

/** In a narrow window a row folds into a grid of its own, so that its buttons stay in view. */
export const UserTable = ({ users, emptyText, onChangeRole, onDelete }: UserTableProps) => (
  <table className="w-full text-left text-sm max-lg:block">
    <thead className="max-lg:sr-only">
      <tr className="bg-panel text-muted">
        {COLUMNS.map((column) => (
          <th key={column} className="px-3 py-2 font-medium last:text-right">
            {column}
          </th>
        ))}
      </tr>
    </thead>
    <tbody className="max-lg:block">
      {users.map((user) => (
        <tr
          key={user.id}
          className="grid-cols-[auto_1fr_auto] items-center gap-x-2 gap-y-1 border-line border-t max-lg:grid max-lg:p-3 max-lg:first:border-0 lg:*:px-3 lg:*:py-2"
        >
          <td className="col-start-3 row-start-1 text-faint tabular-nums max-lg:text-right">#{user.id}</td>
          <td className="col-span-2 row-start-1 min-w-0">
            <span className="flex items-center gap-2">
              <UserInitial username={user.username} />
              <span className="truncate font-medium">{user.username}</span>
            </span>
          </td>
          <td className="wrap-anywhere col-span-2 row-start-2 text-muted">{user.email || "-"}</td>
          <td className="row-start-3">
            <Badge tone={user.role === "admin" ? "accent" : "plain"}>{ROLE_LABELS[user.role]}</Badge>
          </td>
          <td className="row-start-3 text-muted tabular-nums">{formatDate(user.created_at, "yyyy/MM/dd")}</td>
          <td className="col-start-3 row-span-2 row-start-2 whitespace-nowrap text-right *:align-middle">
            <IconButton label="修改角色" onClick={() => onChangeRole(user)}>
              <ShieldCheck size={16} />
            </IconButton>
            <IconButton label="删除用户" className="hover:text-danger!" onClick={() => onDelete(user)}>
              <Trash2 size={16} />
            </IconButton>
          </td>
        </tr>
      ))}
      {users.length === 0 && (
        <tr className="max-lg:grid">
          <td colSpan={COLUMNS.length} className="py-12 text-center text-muted">
            {emptyText}
          </td>
        </tr>
      )}
    </tbody>
  </table>
);
