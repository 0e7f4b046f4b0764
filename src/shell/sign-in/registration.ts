import { isEmail } from "common/text";

export interface Registration {
  username: string;
  email: string;
  password: string;
  confirmation: string;
}

/** What is wrong with a form whose name and e-mail are trimmed, in words for the user. */
export function registrationFault({ username, email, password, confirmation }: Registration) {
  if (username.length < 3) return "用户名至少需要 3 个字符";
  if (username.length > 20) return "用户名不能超过 20 个字符";
  if (!/^[A-Za-z0-9_]+$/.test(username)) return "用户名只能包含字母、数字和下划线";
  if (email && !isEmail(email)) return "请输入有效的邮箱地址";
  if (password.length < 8) return "密码至少需要 8 个字符";
  if (confirmation !== password) return "两次输入的密码不一致";
  return undefined;
}
