import { LogIn } from "lucide-react";
import { Navigate, useLocation, useNavigate } from "react-router";
import { useAuth } from "@/core/session";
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
    const remember = field("remember") === "on";
    fetchWorkspace(target);
    await login(username, field("password"), remember);
    if (remember) localStorage.setItem(REMEMBERED_NAME, username);
    else localStorage.removeItem(REMEMBERED_NAME);
    navigate(target, { replace: true });
  }, "登录失败，请检查用户名和密码");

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
          defaultValue={localStorage.getItem(REMEMBERED_NAME) ?? ""}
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
        <label className="flex items-center gap-2 text-muted text-sm max-md:min-h-11">
          <input type="checkbox" name="remember" defaultChecked className="size-4 accent-accent" />
          记住账号并保持登录 30 天
        </label>
      </SignInForm>
    </SignInFrame>
  );
}
