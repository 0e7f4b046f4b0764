import type { KnowledgeBase } from "common/knowledge-bases";
import { guardUnload } from "@/core/saving";
import { createNavigation } from "./navigation";
import { createPage, hasUnsaved, type PageServices } from "./page";
import { createTrash } from "./trash";
import { createWorkspace } from "./workspace";

/** The store of one mounted preparation page. What has no operation of its own, such as a dialog, is set with `setState()`. */
export function createPreparationStore(services: PageServices) {
  const page = createPage(services);
  const { getState, getInitialState, setState, subscribe, forgetTyped, whenForgotten } = page;
  const workspace = createWorkspace(page);
  const navigation = createNavigation(page, workspace.actions);

  return {
    getState,
    getInitialState,
    setState,
    subscribe,
    forgetTyped,
    whenForgotten,
    ...workspace.actions,
    ...navigation.actions,
    ...createTrash(page, workspace.actions, navigation),
    addBase: (base: KnowledgeBase) =>
      setState(({ bases }) => ({ bases: [base, ...bases.filter(({ id }) => id !== base.id)] })),

    /** Loads and follows the jobs until the returned function is called. */
    start() {
      page.isOpen = true;
      const stops = [workspace.start(), navigation.start(), guardUnload(() => hasUnsaved(getState()))];
      return () => {
        page.isOpen = false;
        for (const stop of stops) stop();
      };
    },
  };
}

export type PreparationStore = ReturnType<typeof createPreparationStore>;
