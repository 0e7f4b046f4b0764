/** The connections to AI providers that an administrator keeps. */

export interface AIProviderProfile {
  id: string;
  name: string;
  provider_id: string;
  api_base: string;
  has_api_key: boolean;
  /** The stored key can no longer be read and must be typed again. */
  credential_recovery_required: boolean;
  model: string;
  system_prompt: string;
  temperature: number;
  max_tokens: number;
  enabled: boolean;
}

/** For saving, testing and listing models alike. Without `api_key` the one stored for `profile_id` is meant. */
export type AIProfilePayload = AIProviderProfile & { profile_id: string | null; api_key?: string };

export interface AIProfileList {
  profiles: AIProviderProfile[];
  active_profile_id: string | null;
  /** "environment" while the server's own settings override the profiles. */
  source: "environment" | "profile" | "none";
}

export interface AIConnectionTest {
  success: boolean;
  message: string;
}

/** Room for a long answer, and within what nearly every model can write. */
export const DEFAULT_MAX_TOKENS = 8000;

export const KEY_MISSING = "请填写此连接的 API Key。";

const isLoopbackHost = (host: string) => /^(localhost$|localhost\.localdomain$|::1$|127\.)/.test(host);

const isPrivateNetworkHost = (host: string) =>
  /^(0\.|10\.|127\.|169\.254\.|192\.168\.|172\.(1[6-9]|2\d|3[01])\.|::$|f[cd]|fe[89ab])/.test(host);

function faultOf(value: string): string {
  if (!value) return "请填写 API 地址";
  if (!URL.canParse(value)) return "API 地址格式无效，请填写完整 URL";
  const { username, password, protocol, hostname } = new URL(value);
  if (username || password) return "API 地址不能包含用户名或密码";
  if (protocol !== "https:") return "服务器 AI 只允许公网 HTTPS；桌面本地后端可连接本机模型";
  const host = hostname.replace(/^\[|\]$/g, "");
  return isLoopbackHost(host) || isPrivateNetworkHost(host) ? "服务器 AI 不能访问本机或内网地址" : "";
}

/** Catches mistakes early. It protects nothing: a public name can lead to a private address. */
export function validatePlatformApiBase(text: string) {
  const value = text.trim().replace(/(?<!\/)\/+$/, "");
  return { value, error: faultOf(value) };
}
