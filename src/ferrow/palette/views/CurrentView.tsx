/*
 * Draws the one view that the palette state names, so a change of that state is what moves the
 * user between views.
 */
import { usePalette } from "../palette-state";
import { FilterBuilderView } from "./FilterBuilderView";
import { FilterView } from "./FilterView";
import { HelpView } from "./HelpView";
import { LabelsView } from "./LabelsView";
import { MainView } from "./MainView";
import { SavedSearchesView } from "./SavedSearchesView";
import { SearchView } from "./SearchView";

const VIEWS = {
  main: MainView,
  search: SearchView,
  filter: FilterView,
  labels: LabelsView,
  savedSearches: SavedSearchesView,
  filterBuilder: FilterBuilderView,
  help: HelpView,
};

export function CurrentView() {
  // The name needs its capital, as JSX takes a lower-case one for an HTML tag.
  const View = VIEWS[usePalette().view];
  return <View />;
}
