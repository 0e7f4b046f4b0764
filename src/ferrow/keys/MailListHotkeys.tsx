/*
 * Binds the shortcuts of the mail list. Most act on a set of thread ids, which `onTarget` looks up
 * when the key is pressed: the bulk selection if there is one, otherwise the row under the
 * pointer. The others change the selection itself or narrow the inbox to a category through the
 * address and the search state.
 */
import { useEffect, useRef } from "react";
import { toast } from "sonner";
import { useOptimisticActions } from "../core/actions/useOptimisticActions";
import { setAddressKeys } from "../core/address";
import { useFolder, useThreads } from "../core/data/thread-list";
import { clearBulkSelectionAtom, mailStateAtom, store } from "../core/data/view-state";
import { withCategorySearch } from "../core/search/category-queries";
import { searchAtom } from "../core/search/search-state";
import { messages } from "../locales";
import { useMailCategories } from "../mail/categories/useMailCategories";
import { useShortcutBindings } from "./hotkeys";
import { CATEGORY_ACTIONS } from "./shortcutTable";

/** Gives a function that says which thread lies under the pointer: one id, or none. */
function useHoveredThread() {
  // A ref, so that moving the pointer over the rows causes no render.
  const hovered = useRef<string>(null);
  useEffect(() => {
    function remember(event: Event) {
      hovered.current = (event as CustomEvent<{ id: string | null }>).detail.id;
    }
    addEventListener("emailHover", remember);
    return () => removeEventListener("emailHover", remember);
  }, []);
  return () => {
    const id = hovered.current;
    // A row that is taken from under the pointer never says that the pointer has left.
    return id && document.querySelector(`[data-thread-id="${CSS.escape(id)}"]:hover`) ? [id] : [];
  };
}

/**
 * Reads the store at the time of the call, so handlers see the current selection without this
 * component subscribing to it.
 */
const selectedThreads = () => store.get(mailStateAtom).bulkSelected;
const sayNothingToSelect = () => toast.info(messages["common.mail.noEmailsToSelect"]());

export function MailListHotkeys() {
  const folder = useFolder();
  const [, threads] = useThreads({ enabled: false });
  const categories = useMailCategories();
  const actions = useOptimisticActions();
  const hoveredThread = useHoveredThread();

  // Wraps an action into a handler. With three threads selected and the pointer over a fourth,
  // `act` gets the three; with neither selection nor hovered row it is not called, and a toast
  // says so.
  const onTarget = (act: (ids: string[]) => void) => () => {
    const ids = selectedThreads().length > 0 ? selectedThreads() : hoveredThread();
    if (ids.length > 0) act(ids);
    else sayNothingToSelect();
  };
  const archive = onTarget((ids) => actions.optimisticMoveThreadsTo(ids, folder ?? "inbox", "archive"));

  // Works as a toggle: even one selected thread makes it clear the selection rather than extend
  // it.
  function selectAll() {
    if (selectedThreads().length > 0) store.set(clearBulkSelectionAtom);
    // The rows of the drafts have ids of drafts, which an action would take for those of other threads.
    else if (threads.length === 0 || folder === "draft") sayNothingToSelect();
    else store.set(mailStateAtom, (state) => ({ ...state, bulkSelected: threads.map(({ id }) => id) }));
  }

  // `position` is the index of the action in `CATEGORY_ACTIONS`, so 2 means the third category.
  // With fewer categories, or outside the inbox, the key does nothing.
  function showCategory(position: number) {
    const category = categories[position];
    if (!category || folder !== "inbox") return;
    setAddressKeys({ category: category.id });
    // Builds the new query from the present one, so `withCategorySearch` gets the old value along
    // with the category's.
    store.set(searchAtom, ({ value, highlight }) => ({
      value: withCategorySearch(category.searchValue, value),
      highlight,
      folder: "",
    }));
  }

  // In the bin the key `bulkDelete` must be absent, not merely undefined: `useShortcutBindings`
  // tests with `in`, and a row that passes is bound even without a function.
  useShortcutBindings("mail-list", {
    markAsRead: onTarget(actions.optimisticMarkAsRead),
    markAsUnread: onTarget(actions.optimisticMarkAsUnread),
    markAsImportant: onTarget((ids) => actions.optimisticToggleImportant(ids, true)),
    bulkStar: onTarget((ids) => actions.optimisticToggleStar(ids, true)),
    // What lies in the bin would only seem to move there.
    ...(folder !== "bin" && { bulkDelete: onTarget(actions.optimisticDeleteThreads) }),
    bulkArchive: archive,
    archiveEmail: archive,
    exitSelectionMode: () => store.set(clearBulkSelectionAtom),
    selectAll,
    ...Object.fromEntries(CATEGORY_ACTIONS.map((action, position) => [action, () => showCategory(position)])),
  });
  return null;
}
