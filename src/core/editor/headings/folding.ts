/*
 * Derives from the headings' collapsed marks which direct children of the document are hidden and
 * where the toggles lie. Whoever changes a mark must run the layout afterwards. It folds before it
 * measures, because hiding blocks moves the headings below.
 */
import type { EditorSession } from "../session";

export interface HeadingToggle {
  heading: HTMLElement;
  top: number;
  collapsed: boolean;
}

const TOGGLE_HEIGHT = 28;

export const levelOf = (node: Element) => Number(/^h([1-4])$/.exec(node.localName)?.[1] ?? 0);

/** Hides what stands below collapsed headings, up to the next heading of the same or a higher level. */
function foldSections(root: HTMLElement) {
  // A stack of the collapsed levels around the current block. After a collapsed h2 it is [2]: a
  // paragraph and an h3 are hidden, and the next h2 empties it and shows.
  const collapsed: number[] = [];
  for (const block of root.children) {
    const level = levelOf(block);
    if (level) while ((collapsed.at(-1) ?? 0) >= level) collapsed.pop();
    block.toggleAttribute("hidden", collapsed.length > 0);
    if (!level) continue;
    const isCollapsed = (block as HTMLElement).dataset.collapsed === "true";
    const isExpanded = String(!isCollapsed);
    if (block.ariaExpanded !== isExpanded) block.ariaExpanded = isExpanded;
    if (isCollapsed) collapsed.push(level);
  }
}

/** Folds the document and lays a toggle beside every heading that shows. */
export function layoutHeadings({ root, view }: EditorSession) {
  foldSections(root);
  const origin = root.parentElement?.getBoundingClientRect().top ?? 0;
  const toggles = [...root.querySelectorAll<HTMLElement>("h1, h2, h3, h4")]
    .filter((heading) => !heading.closest("[hidden]"))
    .map((heading) => {
      const box = heading.getBoundingClientRect();
      // Centres the toggle on a tall heading: at a height of 40 it starts 6 below the top, at 20
      // level with it.
      const top = box.top - origin + Math.max(0, (box.height - TOGGLE_HEIGHT) / 2);
      return { heading, top, collapsed: heading.dataset.collapsed === "true" };
    });
  const old = view.getState().toggles;
  const isSame = (toggle: HeadingToggle, index: number) =>
    toggle.heading === old[index]?.heading &&
    toggle.top === old[index].top &&
    toggle.collapsed === old[index].collapsed;
  if (toggles.length !== old.length || !toggles.every(isSame)) view.setState({ toggles });
}

export function toggleHeading(session: EditorSession, heading: HTMLElement) {
  if (heading.dataset.collapsed === "true") delete heading.dataset.collapsed;
  else heading.dataset.collapsed = "true";
  layoutHeadings(session);
}

/** Unfolds the sections around a block that is hidden in them. */
export function reveal(session: EditorSession, block: Element | null | undefined) {
  if (!block?.hasAttribute("hidden")) return;
  // A plain block ranks below every heading. Going up from a paragraph, an h3 lowers the level to
  // 3, a further h3 is skipped, and an h2 is unfolded next.
  let level = levelOf(block) || 5;
  for (let before = block.previousElementSibling; before; before = before.previousElementSibling) {
    if (!levelOf(before) || levelOf(before) >= level) continue;
    level = levelOf(before);
    before.removeAttribute("data-collapsed");
  }
  layoutHeadings(session);
}
