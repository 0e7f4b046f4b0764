/*
 * Hands one composer down the React tree and lets components subscribe to the part of its state
 * that they pick.
 */
import { createContext, use } from "react";
import { useStore } from "zustand";
import type { ComposerState } from "./composer-state";
import type { Composer } from "./createComposer";

export const ComposerContext = createContext<Composer | null>(null);

/**
 * Needs a provider above it, since the cast hides the null default.
 */
export const useComposer = () => use(ComposerContext) as Composer;

export const useComposerState = <Picked>(pick: (state: ComposerState) => Picked) =>
  useStore(useComposer().store, pick);
