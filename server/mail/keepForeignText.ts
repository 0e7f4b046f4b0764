import { z } from "zod";
import { Refusal } from "../core/http";

/** The texts that an editor has read or sent itself. Any other was written elsewhere, and stays. */
export const replaces = z.array(z.string()).optional();

/** Refuses with the text as it is now, so that the user can choose. */
export function keepForeignText(stored: string, next: string | undefined, known?: string[]) {
  if (known && stored !== next && !known.includes(stored))
    throw new Refusal(409, "这段文字在别处也改过，请先选择留下哪一个", { current: stored });
}
