/*
 * Assembles the page's store from its parts, which all share one core and so one state. Writing is
 * passed to the articles, and opening an article to the navigation, so they must be created in
 * this order.
 */
import { guardUnload } from "@/core/saving";
import { createArticles } from "./articles";
import { createBases } from "./bases";
import { createCore, type Surroundings } from "./core";
import { createNavigation } from "./navigation";
import { createRules } from "./rules";
import type { Dialog } from "./state";
import { createChapters, createReminders } from "./upkeep";
import { createWriting } from "./writing";

export function createBasesStore(around: Surroundings) {
  let isShown = true;
  // An answer that comes after the page was left must not lead back to it.
  const core = createCore({ ...around, navigate: (...to) => isShown && around.navigate(...to) });
  const { get, set } = core;
  const writing = createWriting(core);
  const rules = createRules(core);
  const articles = createArticles(core, writing);
  // These two are kept back from the components: goTo serves createBase, and forgetQuery the
  // cleanup below.
  const { goTo, forgetQuery, ...navigation } = createNavigation(core, articles.openKnowledgeArticle);

  return {
    ...core.store,
    ...navigation,
    ...articles,
    ...createBases(core, goTo),
    ...rules.actions,
    ...createChapters(core),
    ...createReminders(core),
    setSearch: (search: string) => set({ search }),
    toggleSideColumn: () => set({ collapsed: !get().collapsed }),
    openDialog: (dialog: Dialog) => set({ dialog }),
    closeDialog: () => set({ dialog: undefined }),
    // Can be called again after its cleanup. isShown is then set anew, and because the query was
    // forgotten, applying the same address loads the page again.
    start() {
      isShown = true;
      const stopGuarding = guardUnload(() => get().dirty);
      return () => {
        isShown = false;
        stopGuarding();
        writing.stop();
        rules.stop();
        forgetQuery();
        core.loads.cancel();
        core.openings.cancel();
      };
    },
  };
}

export type BasesStore = ReturnType<typeof createBasesStore>;
