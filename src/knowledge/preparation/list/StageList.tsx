import { classes, RowsInView, SearchInput } from "@/core/ui";
import { entryKey } from "../rules/stages";
import {
  useJustDoneEntries,
  usePreparation,
  usePreparationStore,
  useVisibleEntries,
} from "../state/PreparationProvider";
import { EntryRow, ROW_HEIGHT } from "./EntryRow";

const EMPTY_TEXTS = {
  inbox: "收集链接、文字或文件即可开始。",
  organizing: "当前没有正在进行的任务。",
  pending: "整理产生的卡片会留在这里，选库可以稍后再做。",
  history: "当前没有处理记录。",
};

export function StageList() {
  const store = usePreparationStore();
  const stage = usePreparation((state) => state.stage);
  const search = usePreparation((state) => state.search);
  const isTrashing = usePreparation((state) => state.action === "bulk-trash");
  // A search starts at the top.
  const currentId = usePreparation((state) => (state.search ? undefined : (state.cardId ?? state.sourceId)));
  const entries = useVisibleEntries();
  const hasJustDone = useJustDoneEntries().length > 0;
  return (
    <section aria-label="知识整理列表" className="flex min-h-0 flex-col border-line md:border-r">
      <SearchInput
        label="搜索知识整理"
        placeholder={stage === "pending" ? "搜索知识卡片" : "搜索资料"}
        className="mx-3 mt-2 mb-1 shrink-0 md:mt-3 md:mb-2"
        value={search}
        disabled={isTrashing}
        onChange={(text) => isTrashing || store.setSearch(text)}
      />
      {entries.length > 0 ? (
        <RowsInView
          key={`${stage}:${search}`}
          items={entries}
          rowHeight={ROW_HEIGHT}
          currentId={currentId}
          className="flex-1 px-3 pb-1"
        >
          {(entry) => <EntryRow key={entryKey(entry)} {...entry} />}
        </RowsInView>
      ) : (
        <p
          className={classes(
            "text-balance px-6 py-4 text-center text-faint text-sm md:py-10",
            hasJustDone && "max-md:hidden",
          )}
        >
          {search ? "没有匹配的条目。" : EMPTY_TEXTS[stage]}
        </p>
      )}
    </section>
  );
}
