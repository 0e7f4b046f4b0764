/**
 * Describes the mail providers a user can pick: how each is shown, how to get a code for it and
 * which servers it uses. Choosing one copies its key, colour, hosts and ports into the account
 * form, while the texts are read from the preset itself. A saved account refers to its preset by
 * key alone, and presetOf turns that back into a preset. Keys must therefore be unique and stay
 * the same, or existing accounts would appear under the custom name.
 */
export interface MailAccountPreset {
  /** Stored in the account as its `provider`. */
  key: string;
  name: string;
  description: string;
  /** One character, drawn on the colour. */
  icon: string;
  color: string;
  /** The provider's page on which codes are made. */
  portal?: string;
  /**
   * Shown only when portal is set, so the two belong together.
   */
  portalLabel?: string;
  /**
   * The provider's own term for the code. It labels the input and is also fitted into the dialog's
   * subtitle.
   */
  codeLabel: string;
  codePlaceholder: string;
  /**
   * Steps in order, written without numbers because the form adds them.
   */
  guide: readonly string[];
  imap_host: string;
  imap_port: number;
  smtp_host: string;
  smtp_port: number;
}

/**
 * Builds presets that differ only in key and colour. The key is also the domain name without its
 * ending: "163" goes into the name, the portal, both hosts and the guide, so no other kind of key
 * will do.
 */
const netEase = (key: string, color: string): MailAccountPreset => ({
  key,
  name: `网易 ${key} 邮箱`,
  description: "使用客户端授权密码",
  icon: "N",
  color,
  portal: `https://mail.${key}.com/`,
  portalLabel: `前往 ${key} 邮箱开启授权`,
  codeLabel: "客户端授权密码",
  codePlaceholder: "请输入客户端授权密码",
  guide: [
    `登录网页版 ${key} 邮箱`,
    "进入「设置 > POP3/SMTP/IMAP」",
    "开启 IMAP/SMTP 服务并生成客户端授权密码",
  ],
  imap_host: `imap.${key}.com`,
  imap_port: 993,
  smtp_host: `smtp.${key}.com`,
  smtp_port: 465,
});

/**
 * A named constant because the dialog and the form compare against this very object, and presetOf
 * falls back to it. The empty hosts make checkedAccount refuse the form until the user has filled
 * them in. Its key and ports match those of BLANK_ACCOUNT.
 */
export const CUSTOM_PRESET: MailAccountPreset = {
  key: "custom",
  name: "其他邮箱",
  description: "企业邮箱或其他服务商",
  icon: "@",
  color: "#64748b",
  codeLabel: "授权码或应用密码",
  codePlaceholder: "请输入邮箱服务商生成的授权凭证",
  guide: [
    "向邮箱管理员确认已开启 IMAP/SMTP",
    "获取第三方客户端授权码或应用密码",
    "填写邮箱地址及下方服务器信息",
  ],
  imap_host: "",
  imap_port: 993,
  smtp_host: "",
  smtp_port: 587,
};

/**
 * This is also the order of the buttons in the grid. The SMTP port is 465 for some providers and
 * 587 for others, so it has to be set for each entry. The custom entry must be the constant
 * itself, since a copy would fail the identity checks and hide the server fields.
 */
export const MAIL_ACCOUNT_PRESETS: readonly MailAccountPreset[] = [
  netEase("163", "#e53935"),
  {
    key: "qq",
    name: "QQ 邮箱",
    description: "使用第三方客户端授权码",
    icon: "Q",
    color: "#1684fc",
    portal: "https://mail.qq.com/",
    portalLabel: "前往 QQ 邮箱获取授权码",
    codeLabel: "授权码",
    codePlaceholder: "请输入 16 位授权码",
    guide: ["登录网页版 QQ 邮箱", "进入「设置 > 账号与安全」", "开启 IMAP/SMTP 服务并生成授权码"],
    imap_host: "imap.qq.com",
    imap_port: 993,
    smtp_host: "smtp.qq.com",
    smtp_port: 465,
  },
  netEase("126", "#27ae60"),
  {
    key: "gmail",
    name: "Gmail",
    description: "使用 Google 应用专用密码",
    icon: "G",
    color: "#ea4335",
    portal: "https://myaccount.google.com/apppasswords",
    portalLabel: "前往 Google 获取应用密码",
    codeLabel: "应用专用密码",
    codePlaceholder: "请输入 16 位应用专用密码",
    guide: [
      "先为 Google 账号开启两步验证",
      "打开「应用专用密码」并创建一个邮件密码",
      "将生成的 16 位密码粘贴到下方",
    ],
    imap_host: "imap.gmail.com",
    imap_port: 993,
    smtp_host: "smtp.gmail.com",
    smtp_port: 587,
  },
  {
    key: "icloud",
    name: "iCloud 邮箱",
    description: "使用 Apple App 专用密码",
    icon: "i",
    color: "#6b7280",
    portal: "https://account.apple.com/",
    portalLabel: "前往 Apple 生成专用密码",
    codeLabel: "App 专用密码",
    codePlaceholder: "请输入 App 专用密码",
    guide: ["登录 Apple 账户管理页", "打开「登录与安全性 > App 专用密码」", "生成新密码并粘贴到下方"],
    imap_host: "imap.mail.me.com",
    imap_port: 993,
    smtp_host: "smtp.mail.me.com",
    smtp_port: 587,
  },
  {
    key: "sina",
    name: "新浪邮箱",
    description: "开启客户端授权后绑定",
    icon: "S",
    color: "#f04438",
    portal: "https://mail.sina.com.cn/",
    portalLabel: "前往新浪邮箱开启授权",
    codeLabel: "客户端授权码",
    codePlaceholder: "请输入客户端授权码",
    guide: ["登录新浪网页版邮箱", "进入「设置区 > 客户端 POP/IMAP/SMTP」", "开启服务后使用客户端授权码绑定"],
    imap_host: "imap.sina.com",
    imap_port: 993,
    smtp_host: "smtp.sina.com",
    smtp_port: 465,
  },
  CUSTOM_PRESET,
];

/**
 * An unknown key gives the custom preset and not undefined, so a caller can read the name without
 * a check.
 */
export const presetOf = (provider: string) =>
  MAIL_ACCOUNT_PRESETS.find(({ key }) => key === provider) ?? CUSTOM_PRESET;
