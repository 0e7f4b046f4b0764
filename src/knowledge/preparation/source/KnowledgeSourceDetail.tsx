import type {
  KnowledgeCard,
  KnowledgeSource,
  KnowledgeSourceBeginning,
  KnowledgeSourceRow,
} from "common/knowledge";
import { Download, Sparkles, Trash2 } from "lucide-react";
import { useState } from "react";
import { Button, Checkbox, FailedState, IconButton, LoadingState, Notice } from "@/core/ui";
import { PageLink } from "../../shared/PageLink";
import { reviewedPageAt } from "../rules/address";
import { isExtracting } from "../rules/stages";
import { Section } from "../Section";
import { usePreparation, usePreparationStore } from "../state/PreparationProvider";
import { SourceTexts } from "./SourceTexts";
import { type SourceActions, useSourceActions } from "./useSourceActions";

type Source = KnowledgeSource | KnowledgeSourceBeginning | KnowledgeSourceRow;

const cardState = ({ status, target_base_id }: KnowledgeCard) =>
  status === "applied" ? "已入库" : target_base_id ? "已选择知识库" : "未选择知识库";

function ReviewNotice() {
  const store = usePreparationStore();
  const reviewed = reviewedPageAt(usePreparation((state) => state.query));
  if (!reviewed) return null;
  const link = (
    <PageLink
      to={`/knowledge-bases?base=${reviewed.baseId}&page=${reviewed.pageId}`}
      mayLeave={store.mayLeave}
    >
      查看原知识
    </PageLink>
  );
  return (
    <Notice tone="warning" action={link}>
      这份来源用于知识复核，提炼卡片后再检查原知识所在库。
    </Notice>
  );
}

function Extraction({ source, actions }: { source: Source; actions: SourceActions }) {
  const isRunning = usePreparation((state) => isExtracting(state.workspace.jobs, source.id));
  const [useDraft, setUseDraft] = useState(false);
  const hasDraft = "draft_content" in source && !!source.draft_content;
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-2 rounded-lg border border-line px-4 py-3">
      <p className="flex-[1_1_16rem] text-muted text-sm">先提炼可独立引用的知识卡片，暂不指定知识库。</p>
      {hasDraft && (
        <Checkbox checked={useDraft} onChange={setUseDraft}>
          使用辅助草稿
        </Checkbox>
      )}
      <Button
        kind="primary"
        icon={<Sparkles size={14} />}
        busy={isRunning || actions.busyWith === "extract"}
        disabled={!!actions.correcting || source.parse_status !== "ready"}
        onClick={() => actions.extract(hasDraft && useDraft)}
      >
        {isRunning ? "正在提炼" : "提炼知识卡片"}
      </Button>
    </div>
  );
}

function SourceCards({ sourceId, disabled }: { sourceId: number; disabled: boolean }) {
  const store = usePreparationStore();
  const cards = usePreparation((state) => state.cardsBySource.get(sourceId));
  return (
    <Section title="这份资料产生的知识卡片">
      <div className="-mx-2.5 flex flex-col empty:hidden">
        {cards?.map((card) => (
          <button
            key={card.id}
            type="button"
            disabled={disabled}
            className="flex min-h-9 items-center gap-3 rounded-md px-2.5 text-left transition-colors enabled:hover:bg-hover enabled:active:bg-pressed disabled:opacity-50 max-md:min-h-11"
            onClick={() => store.navigate({ stage: "pending", cardId: card.id })}
          >
            <span className="min-w-0 flex-1 truncate">{card.title}</span>
            <span className="text-muted text-xs">{cardState(card)}</span>
          </button>
        ))}
      </div>
    </Section>
  );
}

/** Until the source has come with its texts, its row of the workspace stands in for it. */
export function KnowledgeSourceDetail({ source }: { source: Source }) {
  const store = usePreparationStore();
  const error = usePreparation((state) => state.sourceError);
  const actions = useSourceActions(source);
  const { busyWith, correcting } = actions;

  return (
    <fieldset
      aria-label="原始资料详情"
      disabled={actions.isBusy}
      className="flex min-w-0 flex-col gap-5"
      onInput={actions.remindOfUnsaved}
    >
      <header className="flex flex-wrap items-start gap-x-4 gap-y-2">
        <div className="wrap-anywhere min-w-0 flex-[1_1_16rem]">
          <p className="text-faint text-xs">全局原始资料 · v{source.revision}</p>
          <h2 className="my-1 font-semibold text-xl">{source.title}</h2>
          <p className="text-muted text-sm">{source.original_name} · 原件独立保存</p>
        </div>
        <div className="flex gap-1">
          <Button icon={<Download size={14} />} busy={busyWith === "download"} onClick={actions.download}>
            下载原件
          </Button>
          <IconButton
            label="删除这份资料"
            disabled={!!correcting || !!source.deleted_at}
            onClick={actions.trash}
          >
            <Trash2 size={16} />
          </IconButton>
        </div>
      </header>
      <ReviewNotice />
      {source.deleted_at ? (
        <Notice tone="warning" action={<Button onClick={actions.restore}>恢复来源</Button>}>
          来源已在回收站。
        </Notice>
      ) : (
        <Extraction source={source} actions={actions} />
      )}
      {"content" in source || ("beginning" in source && !error) ? (
        <>
          <SourceTexts source={source} actions={actions} />
          <SourceCards sourceId={source.id} disabled={!!correcting} />
        </>
      ) : error ? (
        <FailedState message={error} onRetry={store.fetchSource} />
      ) : (
        <LoadingState />
      )}
    </fieldset>
  );
}
