/*
 * Shows the selected card, failing that the selected source, and failing that the stage overview.
 * An outcome, if there is one, stands above whichever is shown. What is selected is worked out by
 * selectors on the shared store, so the pane takes no props.
 */
import { Notice } from "@/core/ui";
import { KnowledgeCardDetail } from "./card/KnowledgeCardDetail";
import { StageOverview } from "./StageOverview";
import { KnowledgeSourceDetail } from "./source/KnowledgeSourceDetail";
import { usePreparation } from "./state/PreparationProvider";
import { shownCard, shownOutcome, shownSource } from "./state/page";

/** The selected card or source, or else what the stage is for. */
export function DetailPane() {
  // Part of the key below: a new value remounts the pane even when the same item stays selected,
  // which resets its scroll position and local state. Card 12 at generation 3 gives `12:3`.
  const generation = usePreparation((state) => state.detailGeneration);
  const isInert = usePreparation((state) => state.isManaging);
  const card = usePreparation(shownCard);
  const source = usePreparation(shownSource);
  const outcome = usePreparation(shownOutcome);

  return (
    <div
      key={`${(card ?? source)?.id}:${generation}`}
      inert={isInert}
      className="relative overflow-y-auto transition-opacity inert:opacity-60 md:row-span-2"
    >
      <div className="mx-auto flex min-h-full max-w-3xl flex-col px-4 pt-4 pb-10 md:px-8 md:py-6">
        {outcome && <Notice className="mb-4">{outcome}</Notice>}
        {card ? (
          <KnowledgeCardDetail card={card} />
        ) : source ? (
          <KnowledgeSourceDetail source={source} />
        ) : (
          <StageOverview />
        )}
      </div>
    </div>
  );
}
