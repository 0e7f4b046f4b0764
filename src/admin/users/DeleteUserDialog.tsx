/*
 * Asks an administrator to retype a username before a deletion goes ahead. What is typed lives
 * here and is compared with the name on each render, while the deletion itself belongs to the
 * caller, which passes `busy` back down. During that work the field, both buttons and the sheet's
 * own close handler are held, so the dialog stays until the caller removes it.
 */
import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { Button, Field, MobileSheet, TextInput } from "@/core/ui";

interface DeleteUserDialogProps {
  username: string;
  busy: boolean;
  onClose(): void;
  onConfirm(): void;
}

export function DeleteUserDialog({ username, busy, onClose, onConfirm }: DeleteUserDialogProps) {
  // Compared exactly, with neither trimming nor case folding: for "Bob", both "bob" and "Bob "
  // leave the confirm button disabled.
  const [typed, setTyped] = useState("");
  return (
    <MobileSheet title="确认删除用户" desktopDialog focusInput busy={busy} onClose={() => busy || onClose()}>
      <form
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault();
          onConfirm();
        }}
      >
        <div className="flex gap-3">
          <TriangleAlert size={18} className="mt-0.5 shrink-0 text-danger" />
          <p className="text-muted">
            你确定要删除用户 <strong className="font-medium text-ink">{username}</strong> 吗？
            此操作不可撤销，用户的所有数据都将被永久删除。
          </p>
        </div>
        <Field label={`输入用户名 ${username} 确认删除`}>
          {(ids) => (
            <TextInput
              {...ids}
              autoComplete="off"
              autoCapitalize="none"
              spellCheck={false}
              disabled={busy}
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
            />
          )}
        </Field>
        <div className="flex justify-end gap-2">
          <Button disabled={busy} onClick={onClose}>
            取消
          </Button>
          <Button type="submit" kind="danger" busy={busy} disabled={typed !== username}>
            确认删除
          </Button>
        </div>
      </form>
    </MobileSheet>
  );
}
