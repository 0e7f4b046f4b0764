/*
 * Shows the list of users with a search, and carries out role changes and deletions. A button in
 * the table stores its user in `changing` or `deleting`, which opens the matching dialog;
 * confirming there runs a request through `act`. After success the loaded list is patched in place
 * instead of being fetched again, the dialog closes and a notice appears. After a failure the
 * dialog stays open for another try.
 */
import type { AdminUser } from "common/admin";
import { useEffect, useState } from "react";
import { api, fresh } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { FailedState, LoadingState, SearchInput } from "@/core/ui";
import { AdminPage } from "../frames";
import { logFailure } from "../logFailure";
import { DeleteUserDialog } from "./DeleteUserDialog";
import { OutcomeNotice, useOutcome } from "./outcome";
import { RoleDialog } from "./RoleDialog";
import { UserTable } from "./UserTable";
import { usersMatching } from "./user-rules";

/**
 * Stands outside the component so that the loader is the same function on every render.
 */
const loadUsers = () => fresh(api.admin.getUsers).catch(logFailure("Failed to load users"));

export default function UsersPage() {
  const users = useLoad("users", loadUsers, { failure: "加载用户列表失败" });
  const [search, setSearch] = useState("");
  // Holds the user as it was when the button was pressed; undefined means that the dialog is
  // closed.
  const [changing, setChanging] = useState<AdminUser>();
  const [deleting, setDeleting] = useState<AdminUser>();
  const [outcome, tell] = useOutcome();
  const { run, isBusy } = useAction();
  // Both the table and the count below it use this list, so the count is that of the matches, not
  // of all users.
  const shown = usersMatching(users.data ?? [], search);

  useEffect(() => {
    // The notice goes away by itself, while the panel with the retry button stays as long as the
    // error does.
    if (users.error) tell({ kind: "error", message: users.error });
  }, [users.error, tell]);

  // Both results of `work` end in a notice, so a rejected request does not reach `run` as a
  // rejection. Anything in `work` after a failed await is skipped, which keeps the list and the
  // dialog as they were.
  const act = (success: string, failure: string, work: () => Promise<void>) =>
    run(() =>
      work().then(
        () => tell({ kind: "success", message: success }),
        (error) => tell({ kind: "error", message: messageOf(error, failure) }),
      ),
    );

  const applyRoleChange = ({ id }: AdminUser, role: AdminUser["role"]) =>
    act("用户角色已更新", "更新用户角色失败", async () => {
      await api.admin.updateUser(id, { role }).catch(logFailure("Failed to update user role"));
      users.patch((all) => all.map((user) => (user.id === id ? { ...user, role } : user)));
      // It may have been closed meanwhile, and opened for somebody else.
      setChanging((open) => (open?.id === id ? undefined : open));
    });

  const confirmDeleteUser = ({ id }: AdminUser) =>
    act("用户已删除", "删除用户失败", async () => {
      await api.admin.deleteUser(id).catch(logFailure("Failed to delete user"));
      // Patches the list as it is now, not the one from before the request, so other changes made
      // meanwhile survive.
      users.patch((all) => all.filter((user) => user.id !== id));
      // Needs no check of the ID, unlike the role dialog, because the deletion dialog cannot be
      // closed while busy.
      setDeleting(undefined);
    });

  return (
    <AdminPage
      title="用户管理"
      note="管理系统用户及权限"
      action={
        <SearchInput
          label="搜索用户名或邮箱..."
          className="w-full sm:w-64"
          value={search}
          onChange={setSearch}
        />
      }
    >
      <div className="overflow-hidden rounded-lg border border-line">
        {users.isLoading ? (
          <LoadingState label="加载中..." />
        ) : users.error ? (
          <FailedState
            title="用户列表暂时无法加载"
            message={users.error}
            retryLabel="重新加载"
            onRetry={users.reload}
          />
        ) : (
          <UserTable
            users={shown}
            emptyText={search ? "未找到匹配的用户" : "暂无用户数据"}
            onChangeRole={setChanging}
            onDelete={setDeleting}
          />
        )}
      </div>
      <p className="text-muted text-sm">共 {shown.length} 个用户</p>
      {changing && (
        <RoleDialog
          user={changing}
          busy={isBusy}
          onClose={() => setChanging(undefined)}
          onConfirm={(role) => applyRoleChange(changing, role)}
        />
      )}
      {deleting && (
        <DeleteUserDialog
          username={deleting.username}
          busy={isBusy}
          onClose={() => setDeleting(undefined)}
          onConfirm={() => confirmDeleteUser(deleting)}
        />
      )}
      <OutcomeNotice outcome={outcome} />
    </AdminPage>
  );
}
