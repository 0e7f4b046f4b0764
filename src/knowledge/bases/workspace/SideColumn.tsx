/*
 * Lets the user change base and move between three of its views, with the chapter navigation
 * below. The selected base, the current view and the counts come from the bases store, and choices
 * go back through `selectBase` and `switchView`, so the column keeps no state of its own.
 */
import { BellRing, BookOpen, Waypoints } from "lucide-react";
import { Select } from "@/core/ui";
import { ChapterNavigation } from "../chapters/ChapterNavigation";
import { useBases, useBasesStore } from "../state/context";
import { NavigationRow } from "./NavigationRow";

export function SideColumn() {
  const { selectBase, switchView } = useBasesStore();
  const bases = useBases((state) => state.bases);
  const baseId = useBases((state) => state.baseId);
  const current = useBases((state) => state.view);
  const pages = useBases((state) => state.catalogue.pages.length);
  // Counts as 0 while there is no detail or no maintenance list, so the row shows 0 rather than no
  // number.
  const reminders = useBases((state) => state.detail?.maintenance?.length ?? 0);
  // `as const` keeps each `view` a literal type instead of a plain string when it reaches
  // `switchView`.
  const places = [
    { view: "knowledge", label: "知识库", icon: BookOpen, count: pages },
    { view: "maintenance", label: "维护提醒", icon: BellRing, count: reminders },
    { view: "graph", label: "知识图谱", icon: Waypoints, count: undefined },
  ] as const;

  // A select reports its value as a string, hence the conversion: "7" becomes 7 before
  // `selectBase`.
  return (
    <aside className="flex w-52 shrink-0 flex-col gap-3 border-line border-r bg-panel p-2 pb-0">
      <Select
        aria-label="切换知识库"
        className="shrink-0"
        value={baseId}
        onChange={({ target }) => selectBase(Number(target.value))}
      >
        {bases.map(({ id, name }) => (
          <option key={id} value={id}>
            {name}
          </option>
        ))}
      </Select>
      <nav aria-label="库内导航" className="flex flex-col gap-px">
        {places.map(({ view, label, icon: Icon, count }) => (
          <NavigationRow
            key={view}
            isCurrent={view === current}
            icon={<Icon size={16} strokeWidth={1.75} />}
            count={count}
            onClick={() => switchView(view)}
          >
            {label}
          </NavigationRow>
        ))}
      </nav>
      <ChapterNavigation />
    </aside>
  );
}
