/*
 * Creates an account and opens the landing page with it. The form's values are first checked here,
 * then `register` is awaited, and only its success leads on. A fault found here and a failure of
 * the request take the same way: both are thrown inside the submission, which shows the message in
 * the form and lets the user try again.
 */
import { Navigate, useNavigate } from "react-router";
import { useAuth } from "@/core/session";
import { fetchWorkspace } from "../workspace";
import { registrationFault } from "./registration";
import { SignInForm, TextField } from "./SignInForm";
import { SignInFrame } from "./SignInFrame";
import { useSubmission } from "./useSubmission";

export default function RegisterPage() {
  const { register, user } = useAuth();
  const navigate = useNavigate();

  const submission = useSubmission(async (field) => {
    const username = field("username").trim();
    const email = field("email").trim();
    // These names must match the fields below. For an unknown one `field` returns an empty string,
    // so a slip would show up as a password that is too short.
    const password = field("new_password");
    const confirmation = field("confirm_password");
    const fault = registrationFault({ username, email, password, confirmation });
    // Thrown before the prefetch and the request, so a name such as "me" costs neither.
    if (fault) throw new Error(fault);
    fetchWorkspace("/agent");
    await register(username, email, password);
    navigate("/agent");
  }, "注册失败，请重试");

  // Keeps somebody who is signed in from registering over their session.
  if (user) return <Navigate to="/agent" replace />;
  return (
    <SignInFrame
      title="创建账户"
      subtitle="加入我们，开启高效的数字生活"
      testNotice="这是本地测试环境。请创建独立测试账号；账号和数据会在测试服务重启后保留。"
      otherPage={{ question: "已有账户？", link: "立即登录", to: "/login" }}
    >
      <SignInForm submission={submission} button="注册账户" busyButton="注册中...">
        <TextField
          label="用户名"
          submission={submission}
          name="username"
          autoComplete="username"
          required
          starred
          placeholder="3-20个字符，字母数字下划线"
        />
        <TextField
          label="邮箱"
          submission={submission}
          type="email"
          name="email"
          autoComplete="email"
          placeholder="可选"
        />
        <TextField
          label="密码"
          submission={submission}
          type="password"
          name="new_password"
          autoComplete="new-password"
          required
          starred
          placeholder="至少 8 个字符"
        />
        <TextField
          label="确认密码"
          submission={submission}
          type="password"
          name="confirm_password"
          autoComplete="new-password"
          required
          starred
          placeholder="再次输入密码"
        />
      </SignInForm>
    </SignInFrame>
  );
}
