import { useAddressKey } from "../../core/address";
import { useFolder } from "../../core/data/thread-list";

/** The folder of the list beside the reader. The unified list names it in the address. */
export function useReaderFolder() {
  const [inPath, inQuery] = [useFolder(), useAddressKey("folder")];
  return (inPath === "unified" ? inQuery : inPath) ?? "inbox";
}
