/*
 * Puts the command palette beside the app and listens for its keys on the whole document. Whether
 * it is open is read from the address, while its view and texts live in the palette state, which
 * is reset whenever it is closed. The views load on demand, with a plain input standing in until
 * they arrive. It also restores the stored filters at the start and drops them when the path
 * changes.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react";
import { useLocation } from "react-router";
import { useFromAddress } from "../core/address";
import { store } from "../core/data/view-state";
import { Contained, deferred } from "../core/deferred";
import { CommandDialog } from "../core/kit/CommandDialog";
import { messages } from "../locales";
import { activeFiltersAtom, clearAllFilters, restoreActiveFilters } from "./active-filters";
import { EarlyInput } from "./EarlyInput";
import {
  closePalette,
  isPaletteOpen,
  openPalette,
  type PaletteView,
  resetPalette,
  showView,
  stepBack,
} from "./palette-state";

const CurrentView = deferred(
  () => import("./views/CurrentView").then((views) => views.CurrentView),
  <EarlyInput />,
);

const VIEW_OF_KEY: Record<string, PaletteView> = { f: "filter", s: "search", l: "labels" };

function onKeyDown(event: KeyboardEvent) {
  if (!event.metaKey && !event.ctrlKey) return;
  // Pressing the modifier alone already gets here, so the views start to load before the K
  // follows.
  CurrentView.prefetch();
  const key = event.key.toLowerCase();
  // With the palette closed, F, S and L stay with the browser and the page.
  const view = isPaletteOpen() ? VIEW_OF_KEY[key] : undefined;
  if (key !== "k" && !view) return;
  event.preventDefault();
  event.stopPropagation();
  // A held K still has its default prevented above, but does not flicker the palette open and
  // shut.
  if (view) showView(view);
  else if (!event.repeat) (isPaletteOpen() ? closePalette : openPalette)();
}

/** The filters belong to the folder in which they were set. */
function useFiltersOfPath() {
  // While drawing, so that the first list already asks for them.
  useState(restoreActiveFilters);
  const { pathname } = useLocation();
  const known = useRef(pathname);
  useLayoutEffect(() => {
    // On the first run the path equals the known one, so the filters just restored survive. A
    // search without filters is left alone too.
    if (pathname !== known.current && store.get(activeFiltersAtom).length > 0) clearAllFilters();
    known.current = pathname;
  }, [pathname]);
}

function Palette() {
  const isOpen = useFromAddress(isPaletteOpen);
  useFiltersOfPath();
  useLayoutEffect(() => {
    // Hangs on the address rather than on closePalette, so closing with the browser's back button
    // resets it as well.
    if (!isOpen) resetPalette();
  }, [isOpen]);
  useEffect(() => {
    // In the capture phase, so the keys are handled before the focused element sees them. Removal
    // needs the same flag.
    document.addEventListener("keydown", onKeyDown, true);
    return () => document.removeEventListener("keydown", onKeyDown, true);
  }, []);

  if (!isOpen) return null;
  return (
    <CommandDialog
      title={messages["common.commandPalette.title"]()}
      description={messages["common.commandPalette.description"]()}
      onDismiss={stepBack}
    >
      <Contained>
        <CurrentView />
      </Contained>
    </CommandDialog>
  );
}

export const CommandPaletteProvider = ({ children }: { children: ReactNode }) => (
  <>
    <Palette />
    {children}
  </>
);
