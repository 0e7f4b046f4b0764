/*
 * Publishes versioned skills, retires them and picks what agents are offered. A submitted form is
 * cleaned and checked by the schema, given a content hash and stored for everyone. Reads go
 * through the versions not yet retired, sorted by package and version, and the catalogue is
 * narrowed from that order. Publishing alone also looks at retired records.
 */
import { createHash } from "node:crypto";
import type { AgentSkill } from "common/agent";
import {
  type OfficialSkillVersion,
  SKILL_CAPABILITIES,
  SKILL_CONTENT_SCOPES,
  type SkillForm,
} from "common/skills";
import semver from "semver";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { EVERYONE, type Stored } from "../core/data";
import { notFound, Refusal } from "../core/http";
import { defineKind } from "../core/kinds";

/** A retired version stays, so that its number is never given to other content. */
const SKILL = defineKind<Stored & { skill: OfficialSkillVersion; is_retired: boolean }>("official_skill");

const text = () => z.string().trim();
/**
 * A missing list becomes empty, and repeated entries are dropped while the first order is kept.
 */
const someOf = (known: string[], refusal: string) =>
  z
    .array(z.enum(known, refusal))
    .default([])
    .transform((chosen) => [...new Set(chosen)]);

/**
 * semver.valid gives null for a bad version; this becomes "" and fails the next check. For a good
 * one it returns the normal form, so "v1.0.0" is stored as "1.0.0" and later comparisons can be
 * plain string equality. The last rule wants source address and revision both filled or both
 * empty.
 */
export const skillForm = z
  .object({
    id: text().regex(/^[a-z0-9][a-z0-9-]{0,63}$/, "包 ID 只能使用小写字母、数字和连字符，最多 64 个字符"),
    version: text()
      .transform((version) => semver.valid(version) ?? "")
      .refine(Boolean, "版本须符合 SemVer，例如 1.0.0"),
    name: text().min(1, "请填写名称").max(100, "名称最多 100 个字符"),
    instructions: text().min(1, "请填写指令").max(20_000, "指令最多 20000 个字符"),
    source_url: text()
      .regex(/^(https?:\/\/\S{1,2000})?$/, "审核来源须是完整的 http 或 https 地址")
      .default(""),
    source_revision: text()
      .regex(/^([0-9a-f]{40}|sha256:[0-9a-f]{64})?$/i, "revision 只能是完整 commit SHA 或 sha256 内容摘要")
      .default(""),
    required_capabilities: someOf(
      SKILL_CAPABILITIES.map(({ id }) => id),
      "包含未知的能力",
    ),
    required_content_scopes: someOf(
      SKILL_CONTENT_SCOPES.map(({ key }) => key),
      "包含未知的读取范围",
    ),
  })
  .refine((form) => !form.source_url === !form.source_revision, "审核来源 URL 和 revision 需同时填写");

function hashOf(form: SkillForm) {
  const { id, version, name, instructions, source_url, source_revision } = form;
  // Sorted copies make the hash independent of the order in which requirements were chosen, and
  // leave the form as it was.
  const required = [form.required_capabilities.toSorted(), form.required_content_scopes.toSorted()];
  // The order of this array is part of the hash: moving or adding an entry changes the result for
  // the same skill.
  const content = [id, version, name, instructions, required, source_url, source_revision];
  return createHash("sha256").update(JSON.stringify(content)).digest("hex");
}

export const showToAgent = (skill: OfficialSkillVersion): AgentSkill => ({
  id: skill.id,
  name: skill.name,
  version: skill.version,
  requiredCapabilities: skill.required_capabilities,
  requiredContentScopes: skill.required_content_scopes,
});

export function createSkills({ data }: Backend) {
  const records = data.collection(SKILL);
  const published = () => records.list(EVERYONE).filter(({ is_retired }) => !is_retired);
  /** By package, the highest version first. */
  const versions = () =>
    published()
      .map(({ skill }) => skill)
      .sort((a, b) => a.id.localeCompare(b.id) || semver.rcompare(a.version, b.version));

  // The catalogue relies on the sort above. From 2.0.0-beta.1, 1.10.0 and 1.9.0 the beta is
  // dropped first; 1.10.0 then has no neighbour of the same package before it and stays, while
  // 1.9.0 does and goes.
  return {
    versions,
    /** What new conversations get: of each package the highest stable version. */
    catalogue: () =>
      versions()
        .filter(({ version }) => !semver.prerelease(version))
        .filter(({ id }, place, stable) => stable[place - 1]?.id !== id),
    // Finds prereleases too, but gives undefined for a retired version.
    find: (id: string, version: string) =>
      versions().find((skill) => skill.id === id && skill.version === version),
    publish(form: SkillForm): OfficialSkillVersion {
      // Searches all records, retired ones included, which is what keeps a used number taken.
      if (records.list(EVERYONE).some(({ skill }) => skill.id === form.id && skill.version === form.version))
        throw new Refusal(409, "这个版本已经发布过，请使用新的版本号");
      return records.insert(EVERYONE, { skill: { ...form, content_hash: hashOf(form) }, is_retired: false })
        .skill;
    },
    /** Without a version, all of them. */
    retire(id: string, version?: string) {
      // With no version given, each skill is compared with its own version, so all of the package
      // match.
      const found = published().filter(
        ({ skill }) => skill.id === id && (version ?? skill.version) === skill.version,
      );
      if (found.length === 0) throw notFound("这个 Skill 不存在或已下架");
      // One transaction, so a package is not left half retired if an update fails.
      data.transaction(() => {
        for (const record of found) records.update(EVERYONE, record.id, { is_retired: true });
      });
    },
  };
}
