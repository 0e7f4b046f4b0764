/*
 * Asks for the password again in a dialog above the page, which stays mounted with its text. The
 * name comes from the session and not from the form; the hidden username field is there for
 * password managers, which file a password under its account. The quiet button is the other way
 * out, and it is locked while a login is under way.
 */
import { useAuth } from "@/core/session";
import { Button, Checkbox, LAYERS, Modal } from "@/core/ui";
import { SignInForm, TextField } from "./SignInForm";
import { useSubmission } from "./useSubmission";

/** Covers a page whose session has ended under unsaved text, so that its user can go on where they were. */
export default function SignInAgain() {
  const { user, login, logout } = useAuth();
  const username = user?.username ?? "";
  // Nothing navigates after a success: the form stays busy until the dialog is taken away from
  // outside.
  const submission = useSubmission(
    (field) => login(username, field("password"), field("remember") === "on"),
    "登录失败，请检查密码",
  );
  return (
    <Modal
      aria-labelledby="sign-in-again"
      layer={LAYERS.signIn}
      startAt="field"
      // Else it would close what lies below.
      onEscape={() => {}}
      overlayClassName="items-center justify-center overflow-y-auto bg-panel p-6"
      className="w-full max-w-[440px] gap-4 rounded-xl border border-line bg-raised p-8 max-md:p-6"
    >
      <h1 id="sign-in-again" className="font-semibold text-xl">
        登录已失效
      </h1>
      <p className="text-muted">页面上还有未保存的内容，重新登录后可以继续。</p>
      <SignInForm submission={submission} button="重新登录" busyButton="登录中...">
        <TextField
          label={`${username} 的密码`}
          submission={submission}
          type="password"
          name="password"
          autoComplete="current-password"
          required
        />
        <input hidden readOnly name="username" autoComplete="username" value={username} />
        <Checkbox name="remember" defaultChecked className="text-muted">
          保持登录 30 天
        </Checkbox>
      </SignInForm>
      <Button kind="quiet" disabled={submission.submitting} onClick={logout}>
        放弃未保存的内容并退出
      </Button>
    </Modal>
  );
}
