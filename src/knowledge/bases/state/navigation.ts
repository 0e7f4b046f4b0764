import { readQuery, toQuery, type View } from "../rules/addresses";
import { ALL_PAGES, type Scope } from "../rules/folders";
import type { Core } from "./core";
import { NO_CATALOGUE, NO_EDITS } from "./state";

/** The address decides which base and view are shown. */
export function createNavigation(core: Core, openArticle: (pageId: number) => unknown) {
  const { get, set } = core;
  let applied: string | undefined;
  let lastLinkedPage = "";

  async function loadVisibly() {
    if (!(await core.load())) return;
    const { baseId, pageId } = readQuery(applied ?? "");
    const linkedPage = `${baseId}:${pageId}`;
    if (!baseId || !pageId || linkedPage === lastLinkedPage) return;
    lastLinkedPage = linkedPage;
    await openArticle(pageId);
  }

  function show(query: string) {
    const { baseId, view } = readQuery(query);
    core.openings.cancel();
    set({ ...NO_EDITS, view, search: "", openArticle: undefined });
    if (query === applied) return;
    applied = query;
    if (baseId !== get().baseId) set({ baseId, detail: undefined, catalogue: NO_CATALOGUE });
    set({ scope: ALL_PAGES, dialog: undefined });
    void loadVisibly();
  }

  /** Shows first: the router reports the new address a moment later, when the user may be at work already. */
  function goTo(keys: { base?: number; view?: View }) {
    const query = toQuery(keys);
    if (query !== applied) core.navigate(`/knowledge-bases${query && `?${query}`}`);
    show(query);
  }

  return {
    goTo,
    /** The page's own address is reported late, and leaves nothing that is typed under it by then. */
    mayLeave: (query?: string) => query === applied || core.mayLeave(),
    /** Without a query that counts as applied, the next one is loaded whatever it says. */
    forgetQuery() {
      applied = undefined;
    },
    applyQuery(query: string) {
      const { movedTo } = readQuery(query);
      if (movedTo) core.navigate(movedTo, { replace: true });
      else if (query !== applied) show(query);
    },
    selectBase(base?: number) {
      if (core.mayMoveOn()) goTo({ base });
    },
    switchView(view: View) {
      if (core.mayMoveOn()) goTo({ base: get().baseId, view });
    },
    chooseScope(scope: Scope) {
      if (!core.mayMoveOn()) return;
      goTo({ base: get().baseId, view: "knowledge" });
      set({ scope, showsContents: false });
    },
    async refresh() {
      if (!core.mayMoveOn()) return;
      set(NO_EDITS);
      await loadVisibly();
    },
  };
}
