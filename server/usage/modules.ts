/** By the keys that the client sends: the name, and how the first segments of the module's calls begin. */
const MODULES = {
  agent: { label: "Agent", calls: ["agent", "ai", "harness", "personal-agent"] },
  todos: { label: "待办清单", calls: ["todo"] },
  calendar: { label: "日历", calls: ["calendar"] },
  anniversaries: { label: "纪念日", calls: ["anniversaries"] },
  habits: { label: "习惯", calls: ["habits"] },
  notes: { label: "随手记", calls: ["notes", "tags"] },
  "cloud-notes": { label: "云笔记", calls: ["cloud-notes"] },
  mail: { label: "邮箱", calls: ["mail"] },
  reading: { label: "读书", calls: ["reading"] },
  "knowledge-bases": { label: "知识库", calls: ["knowledge"] },
  passwords: { label: "密码管理", calls: [] },
  settings: { label: "设置", calls: ["settings", "auth", "integrations", "feishu"] },
  admin: { label: "管理后台", calls: ["admin"] },
  other: { label: "其他", calls: [] },
} satisfies Record<string, { label: string; calls: string[] }>;

export type Module = keyof typeof MODULES;

/** A client may send any text, which must not reach the administrators' report. */
export const knownModule = (key: string) => (Object.hasOwn(MODULES, key) ? (key as Module) : "other");

export const labelOf = (module: Module) => MODULES[module].label;

/** For a path below /api. */
export const moduleOfCall = (path: string) =>
  knownModule(
    Object.entries(MODULES).find(([, { calls }]) =>
      calls.some((start) => path.startsWith(`/${start}`)),
    )?.[0] ?? "",
  );
