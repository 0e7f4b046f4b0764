/*
 * Describes the request bodies and queries of the agent's routes as zod schemas. Parsing also
 * fills in defaults, so the code behind them gets complete values. The messages given here are
 * worded for the user, and the project limits come from the shared `PROJECT_LIMITS`.
 */
import { AGENT_RESOURCE_TYPES, type AgentProject, PROJECT_LIMITS } from "common/agent";
import { z } from "zod";

const context = z
  .object({
    metadata: z
      .object({
        skillId: z.string().max(200).nullish(),
        connectorIds: z.array(z.string().max(200)).max(50).optional(),
      })
      .optional(),
  })
  .default({});

/**
 * Left out and null mean the same: no project.
 */
const projectId = z.string().nullable().default(null);

export const newThread = z.object({ context, projectId });

export const threadMove = z.object({ projectId });

/**
 * The input is trimmed before it is measured, so blanks alone are refused. Without an approval
 * mode, the strictest one, "ask", holds.
 */
export const agentTask = z.object({
  input: z.string().trim().min(1, "请输入消息内容").max(50_000, "消息最多 50000 个字，请精简后重试"),
  thinking: z
    .object({ enabled: z.boolean(), effort: z.enum(["low", "medium", "high"]) })
    .default({ enabled: false, effort: "medium" }),
  approvalMode: z.enum(["ask", "auto_safe", "full_access"]).default("ask"),
  context,
});

export const confirmationDecision = z.object({ decision: z.enum(["confirmed", "cancelled"]) });

const limited = (what: string, most: number) => z.string().max(most, `${what}最多 ${most} 个字`);

export const projectFields = z.object({
  name: limited("项目名称", PROJECT_LIMITS.name).regex(/\S/, "项目名称不能为空"),
  description: limited("项目描述", PROJECT_LIMITS.description).default(""),
  instructions: limited("项目说明", PROJECT_LIMITS.instructions).default(""),
}) satisfies z.ZodType<Pick<AgentProject, "name" | "description" | "instructions">>;

/**
 * `unwrap` takes the defaults off. With them, a change of the name alone would also overwrite the
 * description and instructions with blank texts.
 */
export const projectChange = z.object({
  name: projectFields.shape.name.optional(),
  description: projectFields.shape.description.unwrap().optional(),
  instructions: projectFields.shape.instructions.unwrap().optional(),
  expected_revision: z.int().nullish(),
});

export const resourceType = z.enum(AGENT_RESOURCE_TYPES, "不支持这种资料类型");

export const resourceName = z.object({ type: resourceType, id: z.coerce.string() });

/**
 * Queries arrive as text, so "20" becomes 20, while "-1" and "1.5" are refused.
 */
export const resourceSearch = z.object({
  type: resourceType,
  q: z.string().default(""),
  offset: z.coerce.number().int().min(0).default(0),
});
