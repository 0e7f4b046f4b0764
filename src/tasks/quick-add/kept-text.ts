import { sessionStore } from "@/core/storage";

/** Tasks that were typed and not added yet wait here while their user is on another page. */
const keyOf = (userId: number) => `kelvadore:quick-add:${userId}`;

export const readQuickAddText = (userId: number) => sessionStore.read(keyOf(userId)) ?? "";

export const keepQuickAddText = (userId: number, text: string) =>
  void sessionStore.write(keyOf(userId), text || null);
