import { initialState } from "./initial-state";
import { LATE_WRITE } from "./loading";
import { createOfflineQueue } from "./offline-queue";
import { createState, type PageServices } from "./page";
import { createSynchronisation } from "./synchronisation";

/** Sends the offline queue while no task page is open. What the server refuses waits for that page, which tells of it. */
export function createOfflineSender(services: PageServices) {
  const toast = { ...services.toast, error() {} };
  const page = { ...services, toast, ...createState(initialState(services, null)) };
  const shownNowhere = {
    refreshTodoData: async () => {},
    async whileWriting<Answer>(work: () => Promise<Answer>) {
      try {
        return await work();
      } finally {
        // A task page may have been opened meanwhile.
        window.dispatchEvent(new Event(LATE_WRITE));
      }
    },
  };
  return { start: createSynchronisation(page, shownNowhere, createOfflineQueue(page)).startSynchronisation };
}
