import type { MailAccountInput } from "common/mail";
import { isEmail } from "common/text";
import type { MailAccountPreset } from "./presets";

export const BLANK_ACCOUNT: MailAccountInput = {
  provider: "custom",
  email: "",
  display_name: "",
  username: "",
  password: "",
  imap_host: "",
  imap_port: 993,
  smtp_host: "",
  smtp_port: 587,
  imap_tls: true,
  smtp_tls: true,
  color: "#3b82f6",
};

/** The servers follow the preset; the address and the code stay as typed. */
export function withPreset(form: MailAccountInput, preset: MailAccountPreset): MailAccountInput {
  const { key, color, imap_host, imap_port, smtp_host, smtp_port } = preset;
  return { ...form, provider: key, color, imap_host, imap_port, smtp_host, smtp_port };
}

export const readPort = (text: string, field: "imap_port" | "smtp_port") =>
  Number.parseInt(text, 10) || BLANK_ACCOUNT[field];

/** What is sent. Throws, in the words for the user, when something is missing. */
export function checkedAccount(form: MailAccountInput): MailAccountInput {
  const email = form.email.trim();
  const [imap_host, smtp_host] = [form.imap_host.trim(), form.smtp_host.trim()];
  if (!isEmail(email)) throw new Error("请输入有效的邮箱地址");
  if (!form.password || !imap_host || !smtp_host) throw new Error("请填写邮箱地址、授权码和服务器信息");
  return { ...form, email, username: email, imap_host, smtp_host };
}
