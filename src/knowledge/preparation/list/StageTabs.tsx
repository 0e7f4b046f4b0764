import { PREPARATION_TABS } from "../rules/stages";
import { usePreparation, usePreparationStore } from "../state/PreparationProvider";

export function StageTabs() {
  const store = usePreparationStore();
  const stage = usePreparation((state) => state.stage);
  const lists = usePreparation((state) => state.lists);
  return (
    <nav
      aria-label="知识整理阶段"
      data-look="line"
      className="kit-tabs px-4 max-md:justify-between max-md:gap-2 md:px-6"
    >
      {PREPARATION_TABS.map(({ key, label }) => (
        <button
          key={key}
          type="button"
          aria-pressed={key === stage}
          className="aria-pressed:border-accent aria-pressed:font-medium aria-pressed:text-ink"
          onClick={() => store.navigate({ stage: key })}
        >
          {label} <span className="font-normal text-faint text-xs tabular-nums">{lists[key].length}</span>
        </button>
      ))}
    </nav>
  );
}
