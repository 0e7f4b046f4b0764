/** The mail providers whose servers are known: for the connect dialog, and for discovery. */

export interface ServerSettings {
  host: string;
  /** 0 while nothing is entered. */
  port: number;
  security: "tls" | "starttls";
  username: string;
}

export type ServerAddress = Omit<ServerSettings, "username">;

export const createServerSettings = (
  host: string,
  port: number,
  security: ServerSettings["security"],
): ServerSettings => ({
  host,
  port,
  security,
  username: "",
});

export interface MailProviderPreset {
  id: string;
  name: string;
  group: "personal" | "business";
  domains: string[];
  imap: ServerAddress;
  smtp: ServerAddress;
  /** The provider files sent mail by itself. */
  serverSavesSent: boolean;
  placeholder: string;
  note: string;
  helpUrl: string;
  requiresOAuth?: boolean;
}

const servers = (
  imap: string,
  smtp: string,
  smtpPort: 465 | 587 = 465,
): Pick<MailProviderPreset, "imap" | "smtp"> => ({
  imap: { host: imap, port: 993, security: "tls" },
  smtp: { host: smtp, port: smtpPort, security: smtpPort === 465 ? "tls" : "starttls" },
});

const QQ = {
  group: "personal",
  ...servers("imap.qq.com", "smtp.qq.com"),
  helpUrl: "https://service.mail.qq.com/detail/0/75",
} as const;

const netease = (id: string, name: string, domain: string) => ({
  id,
  name,
  group: "personal" as const,
  domains: [domain],
  ...servers(`imap.${domain}`, `smtp.${domain}`),
  note: "在邮箱设置中开启 IMAP/SMTP，使用客户端授权码。",
  helpUrl: "https://help.mail.163.com/",
});

const ROWS: (Omit<MailProviderPreset, "placeholder" | "serverSavesSent"> & { serverSavesSent?: true })[] = [
  {
    id: "qq",
    name: "QQ 邮箱",
    domains: ["qq.com"],
    ...QQ,
    note: "先在 QQ 邮箱设置中开启 IMAP/SMTP，填写邮箱生成的授权码。",
  },
  {
    id: "foxmail",
    name: "Foxmail 邮箱",
    domains: ["foxmail.com"],
    ...QQ,
    note: "Foxmail 地址使用 QQ 邮箱服务器。开启 IMAP/SMTP 后填写授权码。",
  },
  netease("163", "网易 163", "163.com"),
  netease("126", "网易 126", "126.com"),
  netease("yeah", "网易 Yeah", "yeah.net"),
  {
    id: "gmail",
    name: "Gmail / Google Workspace",
    group: "personal",
    domains: ["gmail.com", "googlemail.com"],
    ...servers("imap.gmail.com", "smtp.gmail.com"),
    serverSavesSent: true,
    note: "使用开启两步验证后生成的应用专用密码。Google 普通登录密码不可用；组织管理员可能限制客户端访问。",
    helpUrl: "https://support.google.com/mail/answer/185833",
  },
  {
    id: "icloud",
    name: "iCloud 邮箱",
    group: "personal",
    domains: ["icloud.com", "me.com", "mac.com"],
    ...servers("imap.mail.me.com", "smtp.mail.me.com", 587),
    serverSavesSent: true,
    note: "在 Apple 账户中生成 App 专用密码。高级设置可分别修改收件和发件用户名。",
    helpUrl: "https://support.apple.com/zh-cn/102525",
  },
  {
    id: "yahoo",
    name: "Yahoo Mail",
    group: "personal",
    domains: ["yahoo.com", "ymail.com", "rocketmail.com"],
    ...servers("imap.mail.yahoo.com", "smtp.mail.yahoo.com"),
    serverSavesSent: true,
    note: "在 Yahoo 账户安全设置中生成应用专用密码。",
    helpUrl: "https://help.yahoo.com/kb/SLN4075.html",
  },
  {
    id: "exmail",
    name: "腾讯企业邮箱",
    group: "business",
    domains: [],
    ...servers("imap.exmail.qq.com", "smtp.exmail.qq.com"),
    note: "使用完整企业邮箱地址。请向管理员确认已开启 IMAP/SMTP；如启用安全登录，请填写客户端专用密码。",
    helpUrl: "https://service.exmail.qq.com/",
  },
  {
    id: "netease-enterprise",
    name: "网易企业邮箱",
    group: "business",
    domains: [],
    ...servers("imap.qiye.163.com", "smtp.qiye.163.com"),
    note: "使用完整企业邮箱地址与客户端授权码。企业的品牌或专属服务器地址可在高级设置中修改。",
    helpUrl: "https://qiye.163.com/help/client-profile.html",
  },
  {
    id: "aliyun-enterprise",
    name: "阿里邮箱",
    group: "business",
    domains: [],
    ...servers("imap.qiye.aliyun.com", "smtp.qiye.aliyun.com"),
    note: "请管理员开通第三方客户端及 IMAP 权限，建议使用第三方客户端安全密码。",
    helpUrl: "https://help.aliyun.com/document_detail/36576.html",
  },
  {
    id: "zoho",
    name: "Zoho Mail",
    group: "business",
    domains: ["zoho.com", "zohomail.com"],
    ...servers("imap.zoho.com", "smtp.zoho.com"),
    serverSavesSent: true,
    note: "账号需具备 IMAP 权限；数据中心、付费企业域名的服务器可能不同，请按账号内的服务器配置修改。",
    helpUrl: "https://www.zoho.com/mail/help/imap-access.html",
  },
  {
    id: "outlook",
    name: "Outlook / Microsoft 365",
    group: "business",
    domains: ["outlook.com", "hotmail.com", "live.com", "msn.com"],
    ...servers("outlook.office365.com", "smtp.office365.com", 587),
    serverSavesSent: true,
    requiresOAuth: true,
    note: "Microsoft 邮箱需要 OAuth 授权登录。当前版本尚未接入 Microsoft 授权，不能使用普通密码连接。",
    helpUrl: "https://support.microsoft.com/office/d088b986-291d-42b8-9564-9c414e2aa040",
  },
];

export const mailProviderPresets: readonly MailProviderPreset[] = ROWS.map((row) => ({
  serverSavesSent: false,
  placeholder: `you@${row.domains[0] ?? "company.com"}`,
  ...row,
}));
