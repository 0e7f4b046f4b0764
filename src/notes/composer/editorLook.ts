import { HighlightStyle, syntaxHighlighting } from "@codemirror/language";
import { EditorView } from "@codemirror/view";
import { tags } from "@lezer/highlight";

/** Text stays as typed; its marks step back and what they mean shows. */
const markdownLook = HighlightStyle.define([
  { tag: tags.heading, fontWeight: "600" },
  { tag: tags.strong, fontWeight: "600" },
  { tag: tags.emphasis, fontStyle: "italic" },
  { tag: tags.strikethrough, textDecoration: "line-through" },
  { tag: tags.monospace, fontFamily: "var(--font-mono)", fontSize: "0.92em" },
  { tag: tags.quote, color: "var(--muted)" },
  { tag: tags.link, color: "var(--muted)" },
  { tag: tags.url, color: "var(--faint)", fontSize: "0.87em", wordBreak: "break-all" },
  { tag: [tags.processingInstruction, tags.contentSeparator], color: "var(--faint)" },
]);

const surface = EditorView.theme({
  "&": { flex: "1 1 auto", minHeight: "0", color: "var(--ink)", fontSize: "inherit" },
  "&.cm-focused": { outline: "none" },
  ".cm-scroller": { fontFamily: "inherit", lineHeight: "26px", overscrollBehavior: "contain" },
  ".cm-content": { padding: "0", caretColor: "var(--accent)" },
  ".cm-line": { padding: "0" },
  ".cm-placeholder": { color: "var(--faint)" },
  ".cm-tooltip.cm-tooltip-autocomplete": {
    border: "1px solid var(--line)",
    borderRadius: "var(--radius-lg)",
    padding: "4px",
    backgroundColor: "var(--raised)",
    boxShadow: "var(--shadow-floating)",
    "& > ul": { fontFamily: "inherit", maxHeight: "240px", minWidth: "160px", maxWidth: "min(320px, 80vw)" },
    "& > ul > li": {
      display: "flex",
      alignItems: "center",
      minHeight: "32px",
      padding: "2px 8px",
      borderRadius: "var(--radius-md)",
      color: "var(--ink)",
      fontSize: "13px",
      lineHeight: "20px",
    },
    "& > ul > li[aria-selected]": { backgroundColor: "var(--accent-soft)", color: "var(--accent)" },
    "& > ul > li::before": { content: '"#"', marginRight: "2px", color: "var(--faint)" },
  },
  "@media (max-width: 767.98px)": {
    ".cm-tooltip.cm-tooltip-autocomplete > ul > li": { minHeight: "44px" },
  },
});

export const editorLook = [surface, syntaxHighlighting(markdownLook)];
