/*
 * Lets an administrator pick another role for one user and hands the choice to the caller. The
 * choice is a local copy of the user's role, so nothing changes elsewhere until it is confirmed,
 * and closing drops it. Unlike the deletion dialog, this one can be closed while the change is
 * still running.
 */
import type { AdminUser } from "common/admin";
import { ShieldCheck, User } from "lucide-react";
import { useState } from "react";
import { Button, MobileSheet, Segmented } from "@/core/ui";
import { UserInitial } from "../UserInitial";
import { ROLE_LABELS } from "./user-rules";

/**
 * `as const` keeps the values as the literals "user" and "admin", not plain strings, so they fit
 * the type of the role state.
 */
const CHOICES = [
  { value: "user", label: ROLE_LABELS.user, icon: User },
  { value: "admin", label: ROLE_LABELS.admin, icon: ShieldCheck },
] as const;

interface RoleDialogProps {
  user: AdminUser;
  busy: boolean;
  onClose(): void;
  onConfirm(role: AdminUser["role"]): void;
}

export function RoleDialog({ user, busy, onClose, onConfirm }: RoleDialogProps) {
  // Read from `user` at mounting alone. Confirming stays disabled while this equals `user.role`,
  // so an unchanged role is never sent.
  const [role, setRole] = useState(user.role);
  return (
    <MobileSheet title="修改用户角色" desktopDialog onClose={onClose}>
      <div className="flex flex-col gap-4">
        <div className="flex items-center gap-3">
          <UserInitial username={user.username} />
          <div className="min-w-0">
            <p className="truncate font-medium">{user.username}</p>
            {user.email && <p className="truncate text-muted text-sm">{user.email}</p>}
          </div>
        </div>
        <div className="flex flex-col gap-1">
          <p className="font-medium text-muted text-sm">角色</p>
          <Segmented
            label="角色"
            className="*:h-8 *:flex-1"
            options={CHOICES}
            value={role}
            onChange={setRole}
          />
        </div>
        <div className="flex justify-end gap-2">
          <Button onClick={onClose}>取消</Button>
          <Button kind="primary" busy={busy} disabled={role === user.role} onClick={() => onConfirm(role)}>
            确认修改
          </Button>
        </div>
      </div>
    </MobileSheet>
  );
}
