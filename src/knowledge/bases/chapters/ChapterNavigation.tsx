import { chapterNumber } from "../rules/catalogue";
import { useBases, useBasesStore } from "../state/context";
import { NavigationRow } from "../workspace/NavigationRow";

export function ChapterNavigation() {
  const { chooseScope } = useBasesStore();
  const groups = useBases((state) => state.catalogue.groups);
  const scope = useBases((state) => state.scope);
  const chapterStart = useBases((state) => state.detail?.chapter_start ?? 1);
  return (
    <nav aria-label="章节导航" className="flex min-h-0 flex-1 flex-col">
      <h2 className="px-2 py-1.5 text-faint text-xs">章节导航</h2>
      <div className="overflow-y-auto pb-2">
        {groups.map(({ root, branches }, position) => (
          <details key={root}>
            <summary className="-outline-offset-2 flex list-none rounded-md pr-6 hover:bg-hover">
              <NavigationRow
                title={root}
                isCurrent={scope === root}
                className="shrink!"
                onClick={(event) => {
                  // The rest of the row folds; the name only chooses.
                  event.preventDefault();
                  chooseScope(root);
                }}
              >
                {chapterNumber(position, chapterStart)} · {root}
              </NavigationRow>
            </summary>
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
        ))}
      </div>
    </nav>
  );
}
