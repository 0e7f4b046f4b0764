/*
 * Lists the skills from the store and starts a conversation with the one chosen, through `onUse`.
 * The list has an undefined state before it arrives, which is kept apart from an empty one: the
 * first shows loading, the second a text that there are none.
 */
import { Sparkles } from "lucide-react";
import { useAction } from "@/core/async";
import { Badge, Button, EmptyState, LoadingState, PageHeading } from "@/core/ui";
import { useAgentState } from "./state/store";

export function SkillsView({ onUse }: { onUse(skillId: string): Promise<unknown> }) {
  const skills = useAgentState((state) => state.extensions?.skills);
  // Ends the loading sign when the load has failed; without skills, just the heading then remains
  // here.
  const hasFailed = useAgentState((state) => !!state.loadError);
  // One action serves all the cards, so while one skill is starting every button is disabled and a
  // second conversation cannot be begun alongside. It stays busy for as long as the promise from
  // `onUse` is pending.
  const start = useAction();
  return (
    <div className="space-y-3">
      <PageHeading as="h2" kicker="能力中心" title="官方技能" isInPhoneBar>
        技能提供已审核的任务方法。选中后固定版本与内容哈希，数据访问仍由本次工具和连接器授权决定。
      </PageHeading>
      {skills?.map((skill) => (
        <article key={skill.id} className="flex items-center gap-4 rounded-xl border border-line p-4">
          <div className="wrap-anywhere min-w-0 flex-1 space-y-1">
            <h3 className="font-medium">{skill.name}</h3>
            <p className="text-muted text-sm">
              版本 v{skill.version} · 需要能力：{skill.requiredCapabilities.join("、") || "无额外能力"}
            </p>
            <p className="flex flex-wrap gap-1">
              {skill.requiredContentScopes.map((scope) => (
                <Badge key={scope}>{scope}</Badge>
              ))}
            </p>
          </div>
          <Button disabled={start.isBusy} onClick={() => start.run(() => onUse(skill.id))}>
            使用此技能
          </Button>
        </article>
      ))}
      {!skills && !hasFailed && <LoadingState />}
      {skills?.length === 0 && (
        <div>
          <EmptyState icon={<Sparkles size={28} strokeWidth={1.5} />} title="暂无已上架的官方技能" />
        </div>
      )}
    </div>
  );
}
