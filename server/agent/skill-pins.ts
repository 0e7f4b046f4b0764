import type { AgentSkill } from "common/agent";
import { AGENT_CONNECTORS, type Tool } from "../agent-tools";
import type { Backend } from "../core/backend";
import { Refusal } from "../core/http";
import type { PinnedSkill } from "./records";
import { createSkills } from "./until-models";

/** A conversation keeps the version of a skill with which it began. */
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
    choices: (): AgentSkill[] =>
      skills.catalogue().map(({ id, name, version, required_capabilities, required_content_scopes }) => ({
        id,
        name,
        version,
        requiredCapabilities: required_capabilities,
        requiredContentScopes: required_content_scopes,
      })),
    pin(id: string | null | undefined): PinnedSkill | null {
      if (!id) return null;
      const skill = skills.catalogue().find((each) => each.id === id);
      if (!skill) throw new Refusal(400, "所选技能不存在或已下架");
      return { id, version: skill.version, hash: skill.content_hash };
    },
    /** A skill grants nothing: what it requires must be among the tools that the run has anyway. */
    requireTools(pinned: PinnedSkill, tools: Tool[]) {
      const { name, required_capabilities } = find(pinned);
      const present = ["skill.execute", ...tools.map(({ capability }) => capability)];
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
