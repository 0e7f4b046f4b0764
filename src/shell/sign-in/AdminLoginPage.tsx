/*
 * Signs an administrator in and hands them over to the console. The submission reads the two
 * fields by name, awaits `adminLogin` and then navigates; whatever throws on the way keeps this
 * page and appears as the form's error. Somebody who already has the admin role is redirected
 * without seeing the form, while a user signed in with another role still gets it.
 */
import { Navigate, useNavigate } from "react-router";
import { useAuth } from "@/core/session";
import { AppBrandIcon } from "@/core/ui";
import { SignInForm, TextField } from "./SignInForm";
import { useSubmission } from "./useSubmission";

const CONSOLE = "/admin/dashboard";

/** Always dark, so that nobody takes it for the users' page. */
export default function AdminLoginPage() {
  const { user, adminLogin } = useAuth();
  const navigate = useNavigate();

  const submission = useSubmission(async (field) => {
    // Only the name is trimmed: a space at either end of a password may be part of it.
    await adminLogin(field("username").trim(), field("password"));
    navigate(CONSOLE, { replace: true });
  }, "登录失败，请重试");

  // Stands below the hooks, which React needs in the same order on every render.
  if (user?.role === "admin") return <Navigate to={CONSOLE} replace />;
  return (
    <div className="dark h-full overflow-y-auto bg-page text-ink">
      <main className="mx-auto max-w-[440px] px-6 pt-[max(24px,50dvh-200px)] pb-6">
        <header className="mb-8 flex items-center gap-4">
          <AppBrandIcon width={52} height={52} />
          <div className="min-w-0">
            <h1 className="font-semibold text-xl">Kelvadore管理后台</h1>
            <p className="text-muted text-sm">运营数据、用户管理与平台 AI 配置</p>
          </div>
        </header>
        <SignInForm submission={submission} button="登录管理后台" busyButton="正在登录…">
          <TextField
            label="管理员用户名"
            submission={submission}
            name="username"
            autoComplete="username"
            required
          />
          <TextField
            label="密码"
            submission={submission}
            type="password"
            name="password"
            autoComplete="current-password"
            required
          />
        </SignInForm>
      </main>
    </div>
  );
}
