export interface PasswordForm {
  current_password: string;
  new_password: string;
  confirm_new_password: string;
}

/** Fails with the first thing that is wrong. Nothing is trimmed: spaces are characters of a password. */
export function checkNewPassword({ current_password, new_password, confirm_new_password }: PasswordForm) {
  if (!current_password || !new_password || !confirm_new_password) throw new Error("请填写所有密码字段");
  if (new_password !== confirm_new_password) throw new Error("两次输入的新密码不一致");
  if (new_password.length < 8) throw new Error("新密码至少8位");
  if (new_password === current_password) throw new Error("新密码不能与当前密码相同");
}
