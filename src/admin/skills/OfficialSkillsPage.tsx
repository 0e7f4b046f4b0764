/*
 * Lets administrators publish official skills and retire single versions or whole packages. One
 * load supplies both the catalogue, which tells the default version of each skill, and the list of
 * versions shown. Publishing and retiring are separate actions, but either of them, or a running
 * load, disables the controls for both. Each clears the old messages, calls the API, reloads the
 * lists and only then gives its notice. The unsent form is kept by useKeptForm, which has a
 * question ready for when it would be abandoned.
 */
import type { OfficialSkillVersion } from "common/skills";
import { RefreshCw } from "lucide-react";
import { useState } from "react";
import { api } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { useKeptForm } from "@/core/saving/useKeptForm";
import { Badge, Button, LoadingState } from "@/core/ui";
import { AdminMessages, AdminPage, AdminSection } from "../frames";
import { AuditHealth } from "./AuditHealth";
import { BLANK_SKILL, SkillPublisher } from "./SkillPublisher";

/**
 * Both lists come as one result, so if either request fails, neither is updated. The order of the
 * pair is relied on where the page takes it apart.
 */
const loadSkills = () =>
  Promise.all([api.ai.listOfficialHarnessSkills(), api.admin.listOfficialHarnessSkillVersions()]);

export default function OfficialSkillsPage() {
  const lists = useLoad("skills", loadSkills, { failure: "官方 Skill 列表加载失败" });
  const publishing = useAction("官方 Skill 上架失败", { inline: true });
  const retiring = useAction("官方 Skill 下架失败", { inline: true });
  const { form, change, save } = useKeptForm({
    place: "official-skill:new",
    record: BLANK_SKILL,
    // The blank record already has the shape of the form, so it needs no conversion.
    formOf: (blank) => blank,
    question: "Skill 尚未上架，确定放弃填写的内容吗？",
  });
  const [notice, setNotice] = useState("");
  // Before the first answer both lists are empty, so the rendering below needs no check for
  // missing data.
  const [catalogue = [], versions = []] = lists.data ?? [];
  const isBusy = lists.isLoading || publishing.isBusy || retiring.isBusy;
  // One message is shown at a time, with a failed action before a failed load, since the action is
  // what the user just did.
  const error = publishing.error || retiring.error || lists.error;

  function clearMessages() {
    setNotice("");
    publishing.clearError();
    retiring.clearError();
  }

  function refresh() {
    clearMessages();
    lists.reload();
  }

  const publishSkill = () =>
    publishing.run(async () => {
      clearMessages();
      const { name } = await save(api.admin.importOfficialHarnessSkill);
      // Reached only after the import succeeded; a rejected one leaves the entries in place to be
      // corrected. BLANK_SKILL names every field, so nothing of the published skill remains.
      change(BLANK_SKILL);
      await lists.reload();
      // Set after the reload, so the notice appears together with the refreshed list.
      setNotice(`官方 Skill「${name}」已上架。它是审核过的声明式指令，不会安装或执行第三方代码。`);
    });

  function retireSkill({ id, name }: OfficialSkillVersion, version?: string) {
    const question = version
      ? `下架「${name}」的版本 ${version}？新任务会自动回退到该包的下一稳定版本。`
      : `下架「${name}」的全部活动版本？新任务和未启动的计划任务将不能再使用它。`;
    // Asked before the action starts, so declining leaves the messages on screen as they are.
    if (!confirm(question)) return;
    retiring.run(async () => {
      clearMessages();
      await api.admin.retireOfficialHarnessSkill(id, version);
      await lists.reload();
      setNotice(
        `官方 Skill「${name}」${version ? `@${version} 已下架` : "已全部下架"}；历史审计记录保持不变。`,
      );
    });
  }

  return (
    <AdminPage
      title="官方 Skill"
      note="审核、上架和下架 AI 能力包，管理每个已上架版本。"
      action={
        <Button icon={<RefreshCw size={14} />} disabled={isBusy} onClick={refresh}>
          刷新列表
        </Button>
      }
    >
      <AdminMessages error={error} notice={notice} />
      <SkillPublisher
        form={form}
        isBusy={isBusy}
        isPublishing={publishing.isBusy}
        onChange={change}
        onPublish={publishSkill}
      />
      <AdminSection label="已上架版本" title="已上架版本">
        {lists.isLoading ? (
          <LoadingState label="加载官方 Skill" />
        ) : versions.length === 0 ? (
          <p className="text-muted text-sm">
            {lists.error ? "列表加载失败，请刷新重试。" : "暂无已上架的官方 Skill 包。"}
          </p>
        ) : (
          <ul className="-my-3 divide-y divide-line">
            {versions.map((skill) => (
              <li key={skill.content_hash} className="flex flex-wrap items-center justify-between gap-2 py-3">
                <VersionFacts
                  skill={skill}
                  isDefault={catalogue.find(({ id }) => id === skill.id)?.version === skill.version}
                />
                <div className="flex gap-1">
                  <Button size="sm" disabled={isBusy} onClick={() => retireSkill(skill, skill.version)}>
                    下架此版本
                  </Button>
                  <Button size="sm" kind="danger" disabled={isBusy} onClick={() => retireSkill(skill)}>
                    全部下架
                  </Button>
                </div>
              </li>
            ))}
          </ul>
        )}
      </AdminSection>
      <AuditHealth />
    </AdminPage>
  );
}

/**
 * The page sets isDefault when the catalogue entry with the same id names this very version: with
 * 1.2.0 in the catalogue, the row for 1.1.0 gets no badge. A skill absent from the catalogue has
 * no default row. The hash is cut to its first 12 characters for display only; the full one is the
 * row's key.
 */
function VersionFacts({ skill, isDefault }: { skill: OfficialSkillVersion; isDefault: boolean }) {
  // Capabilities and content scopes are joined into one line, with scopes marked by a prefix: a
  // scope "notes" reads "读取notes".
  const conditions = [
    ...skill.required_capabilities,
    ...skill.required_content_scopes.map((key) => `读取${key}`),
  ];
  return (
    <div className="wrap-anywhere min-w-0 flex-1 basis-64 text-faint text-xs leading-5">
      <p className="flex flex-wrap items-center gap-x-2 font-medium text-base text-ink">
        {skill.name} · {skill.id}@{skill.version}
        {isDefault && <Badge tone="accent">当前默认</Badge>}
      </p>
      <p className="font-mono">SHA-256 {skill.content_hash.slice(0, 12)}…</p>
      {conditions.length > 0 && <p>启动条件：{conditions.join(" · ")}</p>}
      {skill.source_url && (
        <p>
          审核来源：{skill.source_url} · {skill.source_revision}
        </p>
      )}
    </div>
  );
}
