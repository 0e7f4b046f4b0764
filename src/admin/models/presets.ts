/**
 * Lists the providers that the connection form offers and finds the one that fits an id or an
 * address. The editor fills the form from the chosen preset and shows its note and links, while
 * saved profiles without a specific provider are matched by address. Both lookups end in the
 * custom preset when nothing fits, so callers need not handle a missing one.
 */
interface ProviderPreset {
  id: string;
  name: string;
  /**
   * Used both to prefill the form and to recognise a saved address. It must be written without a
   * trailing slash, since inferProviderId strips slashes from the address only.
   */
  base: string;
  /** Where the provider issues keys. */
  console: string;
  docs: string;
  note: string;
}

const CUSTOM: ProviderPreset = {
  id: "custom",
  name: "自定义兼容平台",
  base: "",
  console: "",
  docs: "",
  note: "支持 OpenAI Chat Completions 格式。填写公网 HTTPS API 基础地址。",
};

/**
 * The order here is the order in the select. Ids are saved with profiles as provider_id, so
 * renaming one makes older profiles show as the custom provider.
 */
export const AI_PROVIDER_PRESETS: readonly ProviderPreset[] = [
  {
    id: "deepseek",
    name: "DeepSeek",
    base: "https://api.deepseek.com/v1",
    console: "https://platform.deepseek.com/api_keys",
    docs: "https://api-docs.deepseek.com/zh-cn/",
    note: "填写 API Key 后自动读取账户可用模型。",
  },
  {
    id: "openai",
    name: "OpenAI",
    base: "https://api.openai.com/v1",
    console: "https://platform.openai.com/api-keys",
    docs: "https://platform.openai.com/docs/api-reference/chat",
    note: "请选择支持 Chat Completions 的文本模型。",
  },
  {
    id: "qwen",
    name: "阿里云百炼 · 通义千问",
    base: "https://dashscope.aliyuncs.com/compatible-mode/v1",
    console: "https://bailian.console.aliyun.com/",
    docs: "https://help.aliyun.com/zh/model-studio/",
    note: "预填中国内地地址；其他地域或工作空间请按控制台调整地址，使用对应地域的 Key。",
  },
  {
    id: "moonshot",
    name: "Moonshot · Kimi",
    base: "https://api.moonshot.cn/v1",
    console: "https://platform.moonshot.cn/console/api-keys",
    docs: "https://platform.moonshot.cn/docs",
    note: "使用 Moonshot 中国站 API Key。",
  },
  {
    id: "zhipu",
    name: "智谱 · GLM",
    base: "https://open.bigmodel.cn/api/paas/v4",
    console: "https://open.bigmodel.cn/usercenter/apikeys",
    docs: "https://docs.bigmodel.cn/",
    note: "使用通用按量 API；Coding Plan 的专用地址与额度不同。",
  },
  {
    id: "siliconflow",
    name: "硅基流动",
    base: "https://api.siliconflow.cn/v1",
    console: "https://cloud.siliconflow.cn/account/ak",
    docs: "https://docs.siliconflow.cn/",
    note: "自动读取平台模型，请选择对话类模型。",
  },
  {
    id: "volcengine",
    name: "火山方舟 · 豆包",
    base: "https://ark.cn-beijing.volces.com/api/v3",
    console: "https://console.volcengine.com/ark",
    docs: "https://www.volcengine.com/docs/82379",
    note: "使用方舟按量 API Key。若列表不可用，可填控制台中的模型 ID 或推理接入点 ID。",
  },
  {
    id: "minimax",
    name: "MiniMax",
    base: "https://api.minimaxi.com/v1",
    console: "https://platform.minimaxi.com/",
    docs: "https://platform.minimaxi.com/docs",
    note: "使用中国站 Key；平台未提供模型列表时，请按官方文档填写模型 ID。",
  },
  CUSTOM,
];

export const presetOf = (id: string) => AI_PROVIDER_PRESETS.find((preset) => preset.id === id) ?? CUSTOM;

/**
 * The comparison is exact once trailing slashes are gone: the DeepSeek base followed by "//" gives
 * "deepseek", while the same host with another path gives "custom".
 */
export const inferProviderId = (address: string) =>
  (AI_PROVIDER_PRESETS.find(({ base }) => base === address.replace(/\/+$/, "")) ?? CUSTOM).id;
