/*
 * Lets the reader narrow the articles to a chapter or to one of its branches. A click writes the
 * scope to the store, and the rows compare themselves with that scope to mark the current one.
 * `CatalogueList` filters by the same value.
 */
import { chapterNumber } from "../rules/catalogue";
import { useBases, useBasesStore } from "../state/context";
import { NavigationRow } from "../workspace/NavigationRow";

export function ChapterNavigation() {
  const { chooseScope } = useBasesStore();
  const groups = useBases((state) => state.catalogue.groups);
  const scope = useBases((state) => state.scope);
  // Falls back to 1 only without a loaded detail; a stored 0 is kept.
  const chapterStart = useBases((state) => state.detail?.chapter_start ?? 1);
  // A scope is a path: `root` for a chapter, `root/branch` for a branch. Choosing and marking must
  // build it alike, or the chosen row would not light up. Folding is left to the browser's
  // `details`, so choosing a chapter does not unfold it.
  return (
    <nav aria-label="章节导航" className="flex min-h-0 flex-1 flex-col">
      <h2 className="px-2 py-1.5 text-faint text-xs">章节导航</h2>
      <div className="overflow-y-auto pb-2">
        {groups.map(({ root, branches }, position) => (
          <div key={root} className="relative">
            {/* The name only chooses; the rest of the row, which lies under it, folds. */}
            <NavigationRow
              title={root}
              isCurrent={scope === root}
              className="absolute max-w-[calc(100%-24px)]"
              onClick={() => chooseScope(root)}
            >
              {chapterNumber(position, chapterStart)} · {root}
            </NavigationRow>
            <details>
              <summary
                aria-label={`${root}的小节`}
                className="-outline-offset-2 h-8 list-none rounded-md hover:bg-hover max-md:h-11"
              />
              <div className="ml-3 flex flex-col border-line border-l pl-1">
                {branches.map((branch) => (
                  <NavigationRow
                    key={branch}
                    title={branch}
                    isCurrent={scope === `${root}/${branch}`}
                    onClick={() => chooseScope(`${root}/${branch}`)}
                  >
                    {branch}
                  </NavigationRow>
                ))}
              </div>
            </details>
          </div>
        ))}
      </div>
    </nav>
  );
}
