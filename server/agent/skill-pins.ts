import type { AgentResourceType } from "common/agent";
import { SKILL_CONTENT_SCOPES } from "common/skills";
import { AGENT_CONNECTORS, AGENT_RESOURCES, type Tool } from "../agent-tools";
import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import { createSkills, showToAgent } from "../skills";
import type { PinnedSkill } from "./records";

/** A scope that no resource serves needs a tool with the scope's key as its `capability`. */
const SCOPE_OF_RESOURCE: Partial<Record<AgentResourceType, string>> = {
  todo: "todos",
  note: "notes",
  calendar_event: "calendar",
  knowledge_page: "knowledge",
  habit: "habits",
};

/** A conversation keeps the version of a skill with which it began, until that version is retired. */
export function createSkillPins(backend: Backend) {
  const skills = createSkills(backend);

  function find({ id, version, hash }: PinnedSkill) {
    const skill = skills.find(id, version);
    if (skill?.content_hash !== hash)
      throw new Refusal(409, "这段对话所用的技能版本已不可用，请改选其他技能");
    return skill;
  }

  return {
    find,
    choices: () => skills.catalogue().map(showToAgent),
    pin(id: string | null | undefined, earlier?: PinnedSkill | null): PinnedSkill | null {
      if (!id) return null;
      if (earlier?.id === id && skills.find(id, earlier.version)) return earlier;
      const skill = skills.catalogue().find((each) => each.id === id);
      if (!skill) throw new Refusal(400, "所选技能不存在或已下架");
      return { id, version: skill.version, hash: skill.content_hash };
    },
    /** A skill grants nothing: what it requires must be among the tools that the run has anyway. */
    requireTools(pinned: PinnedSkill, tools: Tool[]) {
      const { name, required_capabilities, required_content_scopes } = find(pinned);
      const present = [
        "skill.execute",
        ...tools.map(({ capability }) => capability),
        ...AGENT_RESOURCES.rows(backend).map(({ type }) => SCOPE_OF_RESOURCE[type]),
      ];
      const unread = SKILL_CONTENT_SCOPES.find(
        ({ key }) => required_content_scopes.includes(key) && !present.includes(key),
      );
      if (unread) throw new Refusal(400, `技能「${name}」需要读取${unread.label}，当前对话读不到这类内容`);
      const missing = required_capabilities.find((capability) => !present.includes(capability));
      if (!missing) return;
      const connector = AGENT_CONNECTORS.rows(backend).find(({ capability }) => capability === missing);
      const reason = connector
        ? `需要${connector.label}，请先连接、授权，并在对话设置中选择它`
        : `需要 ${missing} 能力，当前对话没有这项能力`;
      throw new Refusal(400, `技能「${name}」${reason}`);
    },
  };
}
