import type { CSSProperties } from "react";
import { createStore } from "zustand";
import type { HeadingToggle } from "./headings/folding";

export interface CommandMenuState {
  block: HTMLElement;
  query: string;
  place: CSSProperties;
  active: number;
  /** Opened with the key of a sign, which is typed as well. */
  byKey: boolean;
}

/** What floats around the document. The document itself is no state of the component: it belongs to the browser. */
export interface EditorView {
  selectionToolbar?: { top: number; left: number };
  link?: HTMLAnchorElement;
  /** The formats at the selection, by the names of the toolbar's commands. */
  formats: string[];
  menu?: CommandMenuState;
  /** The block in which the user closed the menu. It stays closed until the "/" there is gone. */
  dismissedIn?: HTMLElement;
  toggles: HeadingToggle[];
  hoveredHeading?: HTMLElement;
  filesOver: boolean;
  convertingTodo: boolean;
}

export const createView = () =>
  createStore<EditorView>()(() => ({ formats: [], toggles: [], filesOver: false, convertingTodo: false }));
