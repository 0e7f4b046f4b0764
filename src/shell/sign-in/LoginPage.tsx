/*
 * Signs a user in and takes them back to where the guard stopped them, or to the landing page. The
 * target is worked out once per render and serves the prefetch, the navigation and the redirect
 * alike, so these cannot disagree.
 */
import { LogIn } from "lucide-react";
import { Navigate, useLocation, useNavigate } from "react-router";
import { useAuth } from "@/core/session";
import { localStore } from "@/core/storage";
import { Checkbox } from "@/core/ui";
import { fetchWorkspace } from "../workspace";
import { returnTarget } from "./returnTarget";
import { SignInForm, TextField } from "./SignInForm";
import { SignInFrame } from "./SignInFrame";
import { useSubmission } from "./useSubmission";

const REMEMBERED_NAME = "remembered_username";

export default function LoginPage() {
  const { login, user } = useAuth();
  const navigate = useNavigate();
  const target = returnTarget(useLocation().state);

  const submission = useSubmission(async (field) => {
    const username = field("username").trim();
    // A ticked checkbox without a value of its own is sent as "on"; an unticked one is absent from
    // the form data, and `field` gives an empty string.
    const remember = field("remember") === "on";
    // Not awaited, so that it overlaps with the login instead of following it.
    fetchWorkspace(target);
    await login(username, field("password"), remember);
    // A failed login throws before this, so a mistyped name is not remembered.
    localStore.write(REMEMBERED_NAME, remember ? username : null);
    navigate(target, { replace: true });
  }, "登录失败，请检查用户名和密码");

  // Should the session have its user before `navigate` runs, this leads to the same place.
  if (user) return <Navigate to={target} replace />;
  return (
    <SignInFrame
      title="欢迎回来"
      subtitle="登录您的账户，继续您的效率之旅"
      testNotice="本地测试环境 · 与正式环境账号独立。首次使用请点下方“立即注册”；之后可用同一账号登录。"
      otherPage={{ question: "还没有账户？", link: "立即注册", to: "/register" }}
    >
      <SignInForm submission={submission} button="登录" busyButton="登录中..." icon={<LogIn size={16} />}>
        <TextField
          label="用户名"
          submission={submission}
          name="username"
          autoComplete="username"
          required
          placeholder="请输入用户名"
          defaultValue={localStore.read(REMEMBERED_NAME) ?? ""}
        />
        <TextField
          label="密码"
          submission={submission}
          type="password"
          name="password"
          autoComplete="current-password"
          required
          placeholder="请输入密码"
        />
        <Checkbox name="remember" defaultChecked className="text-muted">
          记住账号并保持登录 30 天
        </Checkbox>
      </SignInForm>
    </SignInFrame>
  );
}
