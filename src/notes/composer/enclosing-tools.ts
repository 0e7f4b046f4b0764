import { createContext, type RefObject } from "react";

/** What the tools around an editor need of it: the owner's copy of the text can be some keys behind. */
export interface EnclosedEditor {
  text(): string;
  goToEnd(): void;
}

/** Where an editor announces itself to the tools that enclose it. */
export const EnclosingTools = createContext<RefObject<EnclosedEditor | null> | undefined>(undefined);
