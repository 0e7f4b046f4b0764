import { useEffect, useRef } from "react";

interface Layer {
  priority: number;
  close(): void;
}

const layers: Layer[] = [];

function onKeyDown(event: KeyboardEvent) {
  if (event.key !== "Escape" || event.isComposing || event.defaultPrevented) return;
  const top = layers.reduce<Layer | undefined>(
    (best, layer) => (best && best.priority > layer.priority ? best : layer),
    undefined,
  );
  if (!top) return;
  event.preventDefault();
  event.stopPropagation();
  top.close();
}

/** While active, Escape and the phone's back action close this layer when it is the topmost. */
export function useBackDismiss(active: boolean, onClose: () => void, priority = 40) {
  const latest = useRef(onClose);
  latest.current = onClose;
  useEffect(() => {
    if (!active) return;
    const layer: Layer = { priority, close: () => latest.current() };
    if (layers.length === 0) window.addEventListener("keydown", onKeyDown, true);
    layers.push(layer);
    return () => {
      layers.splice(layers.indexOf(layer), 1);
      if (layers.length === 0) window.removeEventListener("keydown", onKeyDown, true);
    };
  }, [active, priority]);
}
