/*
 * Deletes a base with its pages and directories in one transaction, first detaching the cards that
 * target it and the sources it keeps, so that those outlive it without pointing at something gone.
 */
import { isSettled } from "common/knowledge";
import type { Backend } from "../core/backend";
import { createBases } from "./bases";
import { createCards } from "./cards";
import { createDirectories } from "./directories";
import { createPages } from "./pages";
import { QUIETLY, SOURCE } from "./records";

/** For good, with its pages. Sources and cards stay. */
export function removeBase(backend: Backend, user: number, base: number) {
  const { bases, pagesOf } = createBases(backend);
  const { pages, versions } = createPages(backend);
  const { directories, list } = createDirectories(backend);
  const { cards, change } = createCards(backend);
  const sources = backend.data.collection(SOURCE);

  backend.data.transaction(() => {
    for (const card of cards.list(user).filter(({ target_base_id }) => target_base_id === base)) {
      // A settled one must not link to a page that is gone.
      if (isSettled(card))
        cards.update(user, card.id, { target_base_id: null, applied_page_id: null }, QUIETLY);
      else change(user, card, { target_base_id: null });
    }
    // Written quietly because the text is the same: a raised revision would have no entry among
    // the source texts to match it.
    for (const { id, base_id } of sources.list(user)) {
      if (base_id === base) sources.update(user, id, { base_id: undefined }, QUIETLY);
    }
    // Versions are kept in a collection of their own under the page's id, so they are removed
    // separately.
    for (const { id } of pagesOf(user, base)) {
      versions.removeAll(user, id);
      pages.remove(user, id);
    }
    for (const { id } of list(user, base)) directories.remove(user, id);
    bases.remove(user, base);
  });
}
