/*
 * Turns a summary's Markdown into React elements. The text is first padded around bold marks, then
 * parsed into a tree, and draw walks that tree from the root down, taking the padding out again.
 * No HTML string is ever set, so React escapes whatever text the summary holds.
 */
import { HAIR_SPACE, IN_STORED, replaceMarkup } from "common/typed-markup";
import type { Nodes } from "mdast";
import { fromMarkdown } from "mdast-util-from-markdown";
import { createElement, Fragment, type ReactNode } from "react";

/**
 * A heading becomes a bold paragraph, so a summary adds no headings to the page's outline.
 */
const ELEMENTS: Partial<Record<Nodes["type"], [tag: string, className?: string]>> = {
  paragraph: ["p", "whitespace-pre-line"],
  heading: ["p", "font-semibold"],
  strong: ["strong", "font-semibold"],
  emphasis: ["em"],
  listItem: ["li"],
  blockquote: ["blockquote", "border-line-strong border-l-2 pl-3"],
  inlineCode: ["code", "font-mono"],
  code: ["pre", "whitespace-pre-wrap font-mono"],
};

/** Markdown ends no bold text between a mark and a letter, as in "**主题：**差旅", unless a blank parts them. */
const withBoldApart = (markdown: string) =>
  replaceMarkup(
    markdown,
    (sign, words) => {
      // The blanks go outside the marks, where they let the parser close the bold text; other
      // signs are left as they are.
      const gap = sign.startsWith("**") ? HAIR_SPACE : "";
      return gap + sign + words + sign + gap;
    },
    undefined,
    IN_STORED,
  );

/** The mail can dictate its summary. So markup shows as text, and a picture as its description: nothing is fetched. */
function draw(node: Nodes): ReactNode {
  if (node.type === "break") return <br />;
  // Must come before the children are read: images have an alt and no children, and would
  // otherwise come out empty.
  if ("alt" in node) return node.alt;
  const content =
    "children" in node
      ? node.children.map(draw)
      : ["value" in node ? node.value.replaceAll(HAIR_SPACE, "") : null];
  if (node.type === "list") {
    // A numbered list that begins at 3 keeps its 3.
    const look = { className: node.ordered ? "list-decimal pl-5" : "list-disc pl-5", start: node.start };
    return createElement(node.ordered ? "ol" : "ul", look, ...content);
  }
  // A link with any other scheme falls through to the Fragment below, so its words stay but cannot
  // be clicked.
  if (node.type === "link" && /^(https?:\/\/|mailto:)/i.test(node.url)) {
    const link = { href: node.url, target: "_blank", rel: "noopener noreferrer" };
    return createElement("a", { ...link, className: "text-accent underline" }, ...content);
  }
  const [tag, className] = ELEMENTS[node.type] ?? [];
  // Node types without an entry, among them the root, plain text and raw HTML, add no element of
  // their own.
  return tag ? createElement(tag, { className }, ...content) : createElement(Fragment, null, ...content);
}

export const SummaryText = ({ markdown }: { markdown: string }) => (
  <div className="wrap-anywhere space-y-1 text-ink">{draw(fromMarkdown(withBoldApart(markdown)))}</div>
);
