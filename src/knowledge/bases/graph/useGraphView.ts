/*
 * Keeps the pan, zoom, focus and dragged positions of a star map and turns pointer and wheel
 * events into changes of them. A press is remembered in a ref from pointer down to pointer up. On
 * the way it becomes either a drag, which moves a star or the ground, or a click, which activates
 * what was pressed. The handlers in drawing must be spread on the svg that holds the stars.
 */
import { type PointerEvent, useCallback, useRef, useState } from "react";
import type { GraphNode, Point } from "./layout";

const MIN_ZOOM = 0.3;
const MAX_ZOOM = 4;
/** In the drawing's units. A press that stays within them is a click. */
const CLICK_SLACK = 4;

export interface GraphView {
  pan: Point;
  zoom: number;
  /** Where the user has put stars, by their ids. */
  dragged: Record<string, Point>;
  hovered?: string;
  selected?: string;
}

const START: GraphView = { pan: { x: 0, y: 0 }, zoom: 1, dragged: {} };

export const positionOf = (node: GraphNode, dragged: GraphView["dragged"]): Point => dragged[node.id] ?? node;

/**
 * Turns screen pixels into the svg's own units. Pan and zoom belong to a group inside the svg, so
 * they are not taken out here.
 */
const pointOf = ({ clientX, clientY, currentTarget }: PointerEvent<SVGSVGElement>) =>
  new DOMPoint(clientX, clientY).matrixTransform(currentTarget.getScreenCTM()?.inverse());

/** How the user looks at a layout: pan, zoom, focus and dragged stars. None of it changes the layout. */
export function useGraphView(nodes: GraphNode[], open: (pageId: number) => void) {
  const [view, setView] = useState(START);
  /** The drawing's units in a pixel of the screen, once it is there. */
  const [unit, setUnit] = useState<number>();
  // A ref, since a press alone should not cause a redraw. The origin is where the star or the pan
  // was when the press began.
  const press = useRef<{ pointerId: number; node?: GraphNode; at: Point; origin: Point; moved: boolean }>(
    undefined,
  );
  const change = useCallback((part: Partial<GraphView>) => setView((now) => ({ ...now, ...part })), []);

  const zoomBy = useCallback(
    (factor: number) =>
      setView((now) => ({ ...now, zoom: Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, now.zoom * factor)) })),
    [],
  );
  // While a press is held, no other star can take the hover, but clearing it still works.
  const hover = useCallback(
    (hovered?: string) => (hovered && press.current) || change({ hovered }),
    [change],
  );
  // A star with a page opens it. Any other star is selected, and a click on the empty ground, with
  // no node, clears the selection.
  const activate = useCallback(
    (node?: GraphNode) => (node?.page ? open(node.page.id) : change({ selected: node?.id })),
    [open, change],
  );
  const forgetPress = () => {
    press.current = undefined;
  };

  const drawing = {
    // React listens to the wheel passively, which could not keep the browser from zooming the page.
    ref: useCallback(
      (svg: SVGSVGElement) => {
        const onWheel = (event: WheelEvent) => {
          if (!event.ctrlKey && !event.metaKey) return;
          event.preventDefault();
          // The exponent makes zooming even: a deltaY of 100 multiplies by about 0.82, and -100
          // undoes it.
          zoomBy(Math.exp(-0.002 * event.deltaY));
        };
        svg.addEventListener("wheel", onWheel, { passive: false });
        // The matrix gives pixels per unit, so the inverse is needed. A missing or zero scale
        // counts as 1, which avoids dividing by zero.
        const observer = new ResizeObserver(() => setUnit(1 / (svg.getScreenCTM()?.a || 1)));
        observer.observe(svg);
        return () => {
          svg.removeEventListener("wheel", onWheel);
          observer.disconnect();
        };
      },
      [zoomBy],
    ),
    onPointerDown(event: PointerEvent<SVGSVGElement>) {
      if (event.button !== 0 || !event.isPrimary) return;
      const id = (event.target as Element).closest<SVGElement>("[data-star]")?.dataset.star;
      const node = nodes.find((each) => each.id === id);
      const origin = node ? positionOf(node, view.dragged) : view.pan;
      press.current = { pointerId: event.pointerId, node, at: pointOf(event), origin, moved: false };
      // With the pointer captured, a drag goes on when it leaves the svg.
      event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove(event: PointerEvent<SVGSVGElement>) {
      if (press.current?.pointerId !== event.pointerId) return;
      const { node, at, origin } = press.current;
      const { x, y } = pointOf(event);
      // Once set, this stays set, so a drag that returns to its start does not end as a click.
      press.current.moved ||= Math.hypot(x - at.x, y - at.y) > CLICK_SLACK;
      if (!press.current.moved) return;
      // Stars lie inside the zoomed group: at zoom 2, a movement of 10 units shifts a star by 5.
      // The pan is applied outside the scale and takes the movement as it is.
      const scale = node ? view.zoom : 1;
      const to = { x: origin.x + (x - at.x) / scale, y: origin.y + (y - at.y) / scale };
      change(node ? { dragged: { ...view.dragged, [node.id]: to } } : { pan: to });
    },
    onPointerUp({ pointerId }: PointerEvent) {
      if (press.current?.pointerId !== pointerId) return;
      // Must come before the press is forgotten, as it needs the pressed node.
      if (!press.current.moved) activate(press.current.node);
      forgetPress();
    },
    onPointerCancel: forgetPress,
    onLostPointerCapture: forgetPress,
  };

  return { view, unit, drawing, zoomBy, hover, activate, resetGraphView: () => setView(START) };
}
