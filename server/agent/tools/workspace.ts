import { z } from "zod";
import { toolRow } from "../../agent-tools";
import { Refusal } from "../../core/http";
import { resourceType } from "../bodies";
import { createResources } from "../resources";

/** As the sidebar calls them. The model names a page and never a path, so it can lead nowhere else. */
export const PAGE_NAMES = {
  todos: "待办清单",
  matrix: "四象限",
  calendar: "日历",
  anniversaries: "纪念日",
  habits: "习惯",
  notes: "随手记",
  "cloud-notes": "云笔记",
  mail: "邮箱",
  reading: "读书",
  "knowledge-bases": "知识库",
  knowledge: "知识整理",
  settings: "设置",
};

const page = z.enum(Object.keys(PAGE_NAMES) as (keyof typeof PAGE_NAMES)[]);

const planStep = z.object({
  title: z.string().min(1).max(200),
  status: z.enum(["pending", "in_progress", "completed", "blocked"]).default("pending"),
  evidence: z.string().max(300).optional(),
});

export const WORKSPACE_TOOLS = [
  toolRow({
    name: "navigate_to",
    activity: "navigate",
    label: "打开页面",
    description: "为用户打开一个页面（page）或一项内容（record）。用户会离开对话，所以只在被要求时使用。",
    input: z.object({
      page: page.optional(),
      record: z.object({ type: resourceType, id: z.int() }).optional(),
    }),
    risk: "read",
    prepare({ backend, user }, { page, record }) {
      const ofPage = page && { label: PAGE_NAMES[page], url: `/${page}` };
      const place = record ? createResources(backend).find(user, { ...record, id: `${record.id}` }) : ofPage;
      if (!place) throw new Refusal(400, "请给出要打开的页面或内容");
      return { target: place.label, run: () => ({ summary: "已打开", path: place.url }) };
    },
  }),
  toolRow({
    name: "update_plan",
    label: "更新计划",
    description: "向用户展示这项任务的计划。每次都给出全部步骤和它们现在的状态。",
    input: z.object({ steps: z.array(planStep).min(1).max(20) }),
    risk: "read",
    prepare: (_caller, { steps }) => ({
      target: "执行计划",
      run: () => ({
        summary: "计划已更新",
        plan: steps.map((step, place) => ({ number: place + 1, ...step })),
      }),
    }),
  }),
];
