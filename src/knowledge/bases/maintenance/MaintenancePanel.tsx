/*
 * Lists the citations whose source has changed or been deleted since, and offers the ways to
 * settle each one. The reminders come with the detail of the selected base, and the buttons call
 * the store. Each row remembers which source revision the user has compared, and this decides
 * whether the citation can be confirmed as still valid.
 */
import type { MaintenanceReminder } from "common/knowledge-bases";
import { CircleCheck } from "lucide-react";
import { useState } from "react";
import { Badge, Button, EmptyState } from "@/core/ui";
import { useBases, useBasesStore, useIsBusy } from "../state/context";
import { ViewFrame } from "../workspace/ViewFrame";

export default function MaintenancePanel() {
  // The fallback stands outside the selector, which so returns the stored value itself and not a
  // new array on each call.
  const reminders = useBases((state) => state.detail?.maintenance) ?? [];
  return (
    <ViewFrame title="维护提醒" text="来源变化后保留已入库内容。核对引用版本，再决定是否重新整理。">
      {reminders.length === 0 && (
        <EmptyState icon={<CircleCheck size={28} strokeWidth={1.5} />} title="当前没有待复核内容">
          来源更新、删除或建议过期时，会在这里提示。
        </EmptyState>
      )}
      <ul className="flex flex-col gap-3">
        {reminders.map((reminder) => (
          <Reminder
            key={`${reminder.source_scope}:${reminder.page_id}:${reminder.source_id}`}
            reminder={reminder}
          />
        ))}
      </ul>
    </ViewFrame>
  );
}

function Reminder({ reminder }: { reminder: MaintenanceReminder }) {
  const store = useBasesStore();
  const isBusy = useIsBusy();
  const { title, page_id, source_id, source_title, source_revision, current_revision, source_scope } =
    reminder;
  // Only a revision that the user has seen can be vouched for.
  const [comparedRevision, setComparedRevision] = useState<number>();
  // Any other reason is treated as a newer version of the source.
  const isDeleted = reminder.reason === "source_deleted";

  // The revision counts as seen only if the snapshot could be fetched; openSourceSnapshot gives
  // false otherwise, and the confirming button stays disabled. If v5 was compared and a reload
  // then brings v6, the two numbers differ and the button is disabled until the user compares
  // again.
  async function compare() {
    if (await store.openSourceSnapshot(source_id, source_revision, source_scope))
      setComparedRevision(current_revision);
  }

  return (
    <li className="wrap-anywhere rounded-lg border border-line p-4">
      <Badge tone={isDeleted ? "danger" : "warning"}>{isDeleted ? "来源已移入回收站" : "来源有新版本"}</Badge>
      <h3 className="mt-2 font-semibold text-lg">{title}</h3>
      <p className="text-muted text-sm">
        引用「{source_title}」v{source_revision}；当前为 v{current_revision}。
      </p>
      <fieldset disabled={isBusy} className="mt-3 flex flex-wrap gap-2">
        <Button onClick={() => store.openKnowledgeArticle(page_id)}>查看知识</Button>
        <Button onClick={compare}>对比来源版本</Button>
        {isDeleted ? (
          <Button kind="primary" onClick={() => store.restoreSource(reminder)}>
            恢复来源
          </Button>
        ) : (
          <>
            <Button kind="primary" onClick={() => store.handOverToPreparation(reminder)}>
              重新整理来源
            </Button>
            <Button
              disabled={comparedRevision !== current_revision}
              onClick={() => store.verifyCitation(reminder)}
            >
              已核对，知识仍有效
            </Button>
          </>
        )}
      </fieldset>
    </li>
  );
}
