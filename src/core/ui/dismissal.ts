import { useLayoutEffect, useRef } from "react";
import { isComposing } from "./composition";
import { guardHistory } from "./history-guard";
import { LAYERS } from "./layers";
import { useIsMobile } from "./viewport";

interface Layer {
  priority: number;
  phone: boolean;
  close(): void;
}

const layers: Layer[] = [];

/** The highest priority; among equals the one opened last. */
const topLayer = () =>
  layers.reduce<Layer | undefined>(
    (best, layer) => (best && best.priority > layer.priority ? best : layer),
    undefined,
  );

function dismiss(event: Event) {
  const top = event.defaultPrevented ? undefined : topLayer();
  if (!top) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  top.close();
}

function onKeyDown(event: KeyboardEvent) {
  // The open list of a select closes by itself, and a field may have a use of its own for the key.
  if (event.target instanceof Element && event.target.matches("option, [data-takes-escape]")) return;
  if (event.key === "Escape" && !isComposing(event)) dismiss(event);
}

const guard = () =>
  guardHistory(
    layers.some((layer) => layer.phone),
    () => topLayer()?.close(),
  );

function open(layer: Layer) {
  if (layers.length === 0) {
    window.addEventListener("keydown", onKeyDown, true);
    window.addEventListener("brenlow:mobile-back", dismiss);
  }
  layers.push(layer);
  guard();
}

function remove(layer: Layer) {
  layers.splice(layers.indexOf(layer), 1);
  guard();
  if (layers.length > 0) return;
  window.removeEventListener("keydown", onKeyDown, true);
  window.removeEventListener("brenlow:mobile-back", dismiss);
}

/** While active, Escape and the phone's back action close this layer when it is the topmost. */
export function useBackDismiss(
  active: boolean,
  onClose: () => void,
  priority: number = LAYERS.drawer.priority,
) {
  const latest = useRef(onClose);
  latest.current = onClose;
  const phone = useIsMobile();
  // Before the layer is seen: a back gesture that comes sooner would leave the page.
  useLayoutEffect(() => {
    if (!active) return;
    const layer: Layer = { priority, phone, close: () => latest.current() };
    open(layer);
    return () => remove(layer);
  }, [active, priority, phone]);
}
