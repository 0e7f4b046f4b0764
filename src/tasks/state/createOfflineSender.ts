import { initialState } from "./initial-state";
import { createOfflineQueue } from "./offline-queue";
import { createState, type PageServices } from "./page";
import { createSynchronisation } from "./synchronisation";

/** Sends the offline queue while no task page is open. What the server refuses waits for that page, which tells of it. */
export function createOfflineSender(services: PageServices) {
  const toast = { ...services.toast, error() {} };
  const page = { ...services, toast, ...createState(initialState(services, null)) };
  const shownNowhere = {
    refreshTodoData: async () => {},
    whileWriting: <Answer>(work: () => Answer) => work(),
  };
  return { start: createSynchronisation(page, shownNowhere, createOfflineQueue(page)).startSynchronisation };
}
