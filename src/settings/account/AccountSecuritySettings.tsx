/*
 * Shows the signed-in account and a form that changes its password. On submit checkNewPassword
 * looks at the entries first, and only then does updatePassword run; what either throws appears
 * under the button through useAction. The entries are cleared only after success, so a failed
 * attempt can be corrected without typing everything again.
 */
import { type FormEvent, useState } from "react";
import { useAction } from "@/core/async";
import { useAuth } from "@/core/session";
import { Button, Field, TextInput } from "@/core/ui";
import { SettingsGroupCard } from "../SettingsGroupCard";
import { checkNewPassword, type PasswordForm } from "./checkNewPassword";

/**
 * The names are the keys of PasswordForm, and as const keeps them literal so that form[field.name]
 * type-checks. The autoComplete values let a password manager fill in the old password and offer a
 * new one.
 */
const FIELDS = [
  { name: "current_password", label: "当前密码", autoComplete: "current-password" },
  { name: "new_password", label: "新密码", autoComplete: "new-password" },
  { name: "confirm_new_password", label: "确认新密码", autoComplete: "new-password" },
] as const;

/**
 * Both the first state and the reset after a change. Empty strings, not undefined, keep the inputs
 * controlled from the first render.
 */
const BLANK: PasswordForm = { current_password: "", new_password: "", confirm_new_password: "" };

function PasswordChange() {
  const { user, updatePassword } = useAuth();
  const [form, setForm] = useState(BLANK);
  const [isChanged, setChanged] = useState(false);
  // The form draws this error itself, beside the fields it concerns.
  const { run, isBusy, error } = useAction("修改失败", { inline: true });

  function submit(event: FormEvent) {
    // Otherwise the browser would submit the form by itself and load the page anew.
    event.preventDefault();
    run(async () => {
      // Removes the success line of an earlier change, which would else stand beside an error of
      // this one.
      setChanged(false);
      // Throws at the first broken rule, for instance a new password of 7 characters, and so skips
      // all the steps below.
      checkNewPassword(form);
      // The confirmation is not passed on: the check has already found it equal to the new
      // password.
      await updatePassword(form.current_password, form.new_password);
      setForm(BLANK);
      setChanged(true);
    });
  }

  return (
    <form onSubmit={submit} className="border-line border-t p-4">
      <h3 className="font-semibold">修改密码</h3>
      {/* Tells a password manager whose password changes. */}
      <input hidden readOnly autoComplete="username" value={user?.username ?? ""} />
      <div className="my-4 max-w-sm space-y-3">
        {FIELDS.map(({ label, ...field }) => (
          <Field key={field.name} label={label}>
            {(ids) => (
              <TextInput
                {...ids}
                {...field}
                type="password"
                value={form[field.name]}
                onChange={({ target }) => setForm({ ...form, [field.name]: target.value })}
              />
            )}
          </Field>
        ))}
      </div>
      <Button type="submit" kind="primary" busy={isBusy}>
        {isBusy ? "修改中…" : "修改密码"}
      </Button>
      {error && (
        <p role="alert" aria-live="polite" className="mt-3 text-danger text-sm">
          ✗ {error}
        </p>
      )}
      {isChanged && (
        <p role="status" className="mt-3 text-sm text-success">
          ✓ 密码修改成功，其他设备上的旧会话已退出
        </p>
      )}
    </form>
  );
}

/**
 * The user may be absent, so each field is read optionally; the name is then empty and the texts
 * fall back to no email and an ordinary user.
 */
export function AccountSecuritySettings() {
  const { user } = useAuth();
  return (
    <SettingsGroupCard>
      <div className="flex items-center gap-3 p-4">
        <span
          aria-hidden
          className="flex size-11 shrink-0 items-center justify-center rounded-full bg-accent-soft text-xl"
        >
          👤
        </span>
        <div className="wrap-anywhere min-w-0">
          <p className="font-semibold text-lg">{user?.username}</p>
          <p className="text-muted text-sm">
            {user?.email || "未设置邮箱"} · {user?.role === "admin" ? "管理员" : "普通用户"}
          </p>
        </div>
      </div>
      <PasswordChange />
    </SettingsGroupCard>
  );
}
