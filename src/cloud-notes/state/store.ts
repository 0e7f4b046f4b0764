import { createEditing } from "./editing";
import { createKnowledge } from "./knowledge";
import { createLeftDrafts } from "./left-drafts";
import { createLists } from "./lists";
import { createNoteActions } from "./note-actions";
import { createNotebookActions } from "./notebooks";
import { createOpening } from "./opening";
import { createPage, type PageServices } from "./page";
import { createPoll } from "./poll";
import { createTemplates } from "./templates";

/**
 * The store of one mounted cloud-notes page. Components read it with `useCloudNotes(selector)` and get the store
 * itself with `useCloudNotesStore()`. What has no operation of its own, such as modes, menus and panels, is set with
 * `setState()`; the draft only ever through `changeCloudDraft`.
 */
export function createCloudNotesStore(services: PageServices) {
  const page = createPage(services);
  const lists = createLists(page);
  const editing = createEditing(page, lists);
  const opening = createOpening(page, lists, editing);
  const poll = createPoll(page, lists, editing, opening);
  const knowledge = createKnowledge(page, editing);
  const leftDrafts = createLeftDrafts(page, editing);
  const templates = createTemplates(page, lists, editing, opening);

  return {
    getState: page.getState,
    getInitialState: page.getInitialState,
    setState: page.setState,
    subscribe: page.subscribe,

    ...lists.actions,
    ...editing.actions,
    ...opening,
    ...createNoteActions(page, lists, editing, opening),
    ...createNotebookActions(page, lists, editing, opening),
    ...templates,
    sendNoteToKnowledge: knowledge.sendNoteToKnowledge,
    pollCloudNoteState: poll.pollCloudNoteState,
    sendLeftDrafts: leftDrafts.sendLeftDrafts,

    /** Loads and listens until the returned function is called. */
    start() {
      const stops = [
        lists.start(),
        editing.start(),
        knowledge.start(),
        poll.start(),
        leftDrafts.start(),
        templates.startFollowingDay(),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
}

export type CloudNotesStore = ReturnType<typeof createCloudNotesStore>;
