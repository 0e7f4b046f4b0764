import { localStore, onOtherTabWrite } from "@/core/storage";

/** Tasks that were typed and not added yet, on their own or below another. They outlast their page and its window. */
export function keptText(userId: number, parentId?: number) {
  const key = ["kelvadore:quick-add", userId, parentId].filter(Boolean).join(":");
  const read = () => localStore.read(key) ?? "";
  return {
    read,
    keep(text: string) {
      if (text === read() || !localStore.write(key, text || null)) return;
      // A page that was left may still get back what the server refused, and another one shows the text by now.
      window.dispatchEvent(Object.assign(new Event("storage"), { key }));
    },
    /** Tells of what other pages write, until the function it gives is called. */
    follow: (listener: (text: string) => void) =>
      onOtherTabWrite((write) => write.key === key && listener(read())),
  };
}
