import { cutText } from "common/text";
import type { GraphNode } from "./layout";

const LONGEST_NAME = 8;
/** Of the map, to the left and to the right of its middle. */
const EDGE = 500;
/** The lines beside a star at which its name is tried, the nearest first. */
const LINES = [0, 1, -1, 2, -2, 3, -3];

interface NamedStar extends Pick<GraphNode, "id" | "label" | "degree" | "x" | "y"> {
  radius: number;
}

export interface PlacedName {
  text: string;
  size: number;
  /** From the middle of its star to the name's nearer end. */
  dx: number;
  dy: number;
}

interface Box {
  left: number;
  right: number;
  y: number;
}

/**
 * Names beside their stars, none upon another, though stars may lie close together. The largest choose first; one that
 * finds no room near its star goes without.
 */
export function placeNames(stars: NamedStar[], size: number) {
  const lineHeight = size * 1.35;
  const taken: Box[] = stars.map(({ x, y, radius }) => ({ left: x - radius, right: x + radius, y }));
  const isFree = ({ left, right, y }: Box) =>
    Math.max(-left, right) < EDGE &&
    taken.every((box) => right < box.left || left > box.right || Math.abs(y - box.y) >= lineHeight);

  const names = new Map<string, PlacedName>();
  for (const { id, label, x, y, radius } of stars.toSorted((a, b) => b.degree - a.degree)) {
    const text = label.length > LONGEST_NAME ? `${cutText(label, LONGEST_NAME - 1)}…` : label;
    const gap = radius + size / 2;
    const places = LINES.flatMap((line) =>
      [gap, -gap].map((dx) => ({ text, size, dx, dy: line * lineHeight })),
    );
    const place = places.find(({ dx, dy }) => {
      const ends = [x + dx, x + dx + Math.sign(dx) * text.length * size];
      const box = { left: Math.min(...ends), right: Math.max(...ends), y: y + dy };
      return isFree(box) && taken.push(box);
    });
    if (place) names.set(id, place);
  }
  return names;
}
