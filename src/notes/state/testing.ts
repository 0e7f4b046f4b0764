import type { QuickNote, QuickNoteVersion } from "common/notes";
import { vi } from "vitest";
import { createTestWindow } from "@/core/testing-window";
import { createNotesStore } from "./store";

/** A test window in which the quick notes can be opened. */
export function createWindow() {
  const testWindow = createTestWindow();
  const { me, messages, pass } = testWindow;
  let stop = () => {};

  return {
    ...testWindow,

    async write(content: string): Promise<QuickNote> {
      return (await me("POST /notes", { content })).body;
    },
    stored: async (id: number): Promise<QuickNote> => (await me(`GET /notes/${id}`)).body,
    contents: async (): Promise<string[]> =>
      (await me("GET /notes")).body.map(({ content }: QuickNote) => content),
    history: async (id: number): Promise<string[]> =>
      (await me(`GET /notes/${id}/history`)).body.map(({ content }: QuickNoteVersion) => content),

    /** Opens the page, or loads it again: of the last one only what the browser keeps is left. */
    async openPage() {
      vi.clearAllTimers();
      const say = (text: string) => void messages.push(text);
      const store = createNotesStore({
        userId: me.userId,
        toast: { success: say, error: say, info: say },
        isPhone: () => false,
        isSignedIn: () => true,
      });
      stop = store.start();
      await pass(180);
      return store;
    },

    leavePage: () => stop(),

    async close() {
      stop();
      await testWindow.close();
    },
  };
}
