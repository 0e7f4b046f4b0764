import { isPromptPresent } from "common/webmail";

/** The user's unsaved text. Null stands for the built-in one, which changes with the date that stands in it. */
export type PromptEdit = string | null;

/** One prompt as the editor shows it: the user's unsaved text, else the server's, else the built-in one. */
export function promptState(builtIn: string, stored: string | undefined, edited: PromptEdit | undefined) {
  const saved = isPromptPresent(stored) ? stored : builtIn;
  const text = edited === undefined ? saved : (edited ?? builtIn);
  const isEdited = text !== saved;
  const customized = saved === builtIn ? undefined : "Customized";
  return {
    saved,
    text,
    isEdited,
    isBuiltIn: text === builtIn,
    marker: isEdited ? "Unsaved" : customized,
    // A stored copy of the built-in text would keep the date that stands in it, and count as the user's tomorrow.
    toStore: text === builtIn ? "" : text,
  };
}
