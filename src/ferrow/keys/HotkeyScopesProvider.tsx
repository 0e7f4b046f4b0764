/*
 * Starts the keyboard listener and binds handlers for the global, compose, navigation and
 * open-thread shortcuts around its children. Binding only registers a handler: on each press
 * `hotkeys.ts` picks those whose scope is active, and the matcher compares their keys. The inner
 * components render nothing and exist for their bindings.
 */
import { type ReactNode, useEffect } from "react";
import { useNavigate } from "react-router";
import { undoLastAction } from "../core/actions/thread-actions";
import { useOptimisticActions } from "../core/actions/useOptimisticActions";
import {
  closeCompose,
  isComposeOpen,
  openCompose,
  openReply,
  type ReplyMode,
  readAddressKey,
} from "../core/address";
import { useOpenThread } from "../core/data/thread";
import { useFolder } from "../core/data/thread-list";
import { listNavigationRequestAtom, store } from "../core/data/view-state";
import { clearAllFilters } from "../palette/active-filters";
import { openPalette } from "../palette/palette-state";
import { listenToKeys, useShortcutBindings } from "./hotkeys";
import { keyboardLayoutMapper } from "./KeyboardLayoutMapper";
import { MailListHotkeys } from "./MailListHotkeys";

// Runs once on import and is not awaited. Bindings made before it ends still follow the detected
// layout, because the matcher translates their keys anew at each press.
keyboardLayoutMapper.init();

function NavigationHotkeys() {
  const navigate = useNavigate();
  // The names must equal the actions of this scope in `shortcutTable`; a handler without a row is
  // never bound.
  useShortcutBindings("navigation", {
    goToDrafts: () => navigate("/mail/draft"),
    inbox: () => navigate("/mail/inbox"),
    sentMail: () => navigate("/mail/sent"),
    goToArchive: () => navigate("/mail/archive"),
    goToBin: () => navigate("/mail/bin"),
    goToSettings: () => navigate("/settings"),
    helpWithShortcuts: () => navigate("/settings/shortcuts"),
  });
  return null;
}

function ThreadDisplayHotkeys() {
  const thread = useOpenThread().data;
  const folder = useFolder() ?? "inbox";
  const actions = useOptimisticActions();
  // Holds the thread of the last render. `useBindings` binds again after each render, so a press
  // does not meet an outdated message id.
  const answer = (mode: ReplyMode) => () => openReply(mode, thread?.latest?.id ?? "");

  useShortcutBindings("thread-display", {
    reply: answer("reply"),
    replyAll: answer("replyAll"),
    forward: answer("forward"),
    delete() {
      // Read at the moment of the press; with no thread open, nothing is deleted and the list does
      // not move on.
      const threadId = readAddressKey("threadId");
      if (!threadId) return;
      // A move from the bin to the bin would change nothing, so there the threads go to
      // `deleteThreads` instead.
      if (folder === "bin") actions.deleteThreads([threadId]);
      else actions.optimisticMoveThreadsTo([threadId], folder, "bin");
      store.set(listNavigationRequestAtom, "next");
    },
  });
  return null;
}

/** Binds the table of shortcuts for as long as the session lasts. */
export function HotkeyScopesProvider({ children }: { children: ReactNode }) {
  // The function that `listenToKeys` returns is the cleanup. With no dependencies, the matcher's
  // record of held keys outlives renders.
  useEffect(listenToKeys, []);
  useShortcutBindings("global", {
    // A mail that is being written keeps its draft.
    newEmail: () => isComposeOpen() || openCompose(),
    commandPalette: openPalette,
    clearAllFilters,
    undoLastAction,
  });
  // Unlike "global", this scope is not active from the start; it has to be enabled before the key
  // is heard.
  useShortcutBindings("compose", { closeCompose: () => isComposeOpen() && closeCompose() });
  return (
    <>
      <NavigationHotkeys />
      <MailListHotkeys />
      <ThreadDisplayHotkeys />
      {children}
    </>
  );
}
