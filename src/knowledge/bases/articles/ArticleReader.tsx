/*
 * Displays a saved article for reading, followed by the sources it rests on. `Body` prepares the
 * stored HTML or Markdown in a detached template and then moves the finished nodes into the page,
 * outside React's own rendering. `Evidence` compares the cited revision of a source with its
 * present one and opens the cited snapshot on a click.
 */
import type { KnowledgeArticle, KnowledgeEvidence } from "common/knowledge-bases";
import { FileText } from "lucide-react";
import { useLayoutEffect, useRef } from "react";
import { hideNoteText } from "@/cloud-notes";
import { attachNoteImage, markdownToHtml } from "@/core/markdown";
import { showSigns } from "@/core/markdown/escapes";
import { sanitizeLegacyNoteHtml } from "@/core/markdown/sanitise";
import { classes } from "@/core/ui";
import { useBasesStore } from "../state/context";
import "./article.css";

/** Takes the same signs for text as the editor does: "苹果*2，梨*3". */
const readMarkdown = (markdown: string) => showSigns(markdownToHtml(hideNoteText(markdown, "")));

export const ArticleReader = ({ article }: { article: KnowledgeArticle }) => (
  <div className="min-h-0 flex-1 overflow-y-auto">
    <div className="mx-auto max-w-3xl p-4 md:p-6">
      <Body html={article.content_html} markdown={article.content} />
      <section aria-label="来源与依据" className="mt-10 border-line border-t pt-4">
        <h3 className="mb-2 font-medium text-muted text-sm">来源与依据</h3>
        {article.sources.length === 0 && (
          <p className="text-faint text-sm">这篇知识由你直接编写，尚未关联源文件。</p>
        )}
        {article.sources.map((source) => (
          <Evidence key={`${source.source_scope}:${source.id}`} source={source} />
        ))}
      </section>
    </div>
  </div>
);

/**
 * React renders an empty `article` element and never gives it children, so the effect alone owns
 * what is inside. Adding JSX children here would have the two overwrite each other.
 */
function Body({ html, markdown }: { html: string | null; markdown: string | null }) {
  const body = useRef<HTMLElement>(null);
  // A layout effect runs before the browser paints, so the reader does not see an empty article
  // first.
  useLayoutEffect(() => {
    // Nothing is fetched from a template, so no picture is asked for under its stored address, which is not served.
    const template = document.createElement("template");
    // The test is for truth, not for null: an empty HTML string also falls back to the Markdown,
    // and a missing Markdown reads as empty text.
    template.innerHTML = html ? sanitizeLegacyNoteHtml(html) : readMarkdown(markdown ?? "");
    // A picture without a `src` is still handed over, with an empty string. This has to come
    // before the nodes move into the page.
    for (const image of template.content.querySelectorAll("img"))
      attachNoteImage(image, image.getAttribute("src") ?? "");
    // Matches `http` and `https` in upper or lower case. Relative links and links to an anchor
    // keep opening in the same tab.
    for (const link of template.content.querySelectorAll<HTMLAnchorElement>('a[href^="http" i]'))
      Object.assign(link, { target: "_blank", rel: "noopener noreferrer" });
    // Task list boxes can only be read here, and take the text around them as their accessible
    // name.
    for (const box of template.content.querySelectorAll("input"))
      Object.assign(box, { disabled: true, ariaLabel: box.parentElement?.textContent });
    // Moves the nodes out of the template and drops the ones from the previous run, so a changed
    // article never piles up on the old one.
    body.current?.replaceChildren(template.content);
  }, [html, markdown]);
  return <article ref={body} className="note-document knowledge-article" />;
}

function Evidence({ source }: { source: KnowledgeEvidence }) {
  const { openSourceSnapshot } = useBasesStore();
  const { id, title, revision, source_revision, source_scope, deleted_at } = source;
  // A deleted source outranks a changed one. With `revision` 5 and `source_revision` 3 the warning
  // says the source was updated; with both at 3 this is false and the row shows "依据源文件 v3" in the
  // faint colour.
  const doubt = deleted_at ? "原件已移入回收站" : revision !== source_revision && "来源有更新，知识待复核";
  return (
    <button
      type="button"
      onClick={() => openSourceSnapshot(id, source_revision, source_scope)}
      className="flex w-full items-center gap-3 rounded-md p-2 text-left transition-colors hover:bg-hover active:bg-pressed"
    >
      <FileText size={18} strokeWidth={1.5} className="shrink-0 text-faint" />
      <span className="min-w-0">
        <span className="block truncate">{title}</span>
        <span className={classes("block text-xs", doubt ? "text-warning" : "text-faint")}>
          {doubt || `依据源文件 v${source_revision}`}
        </span>
      </span>
    </button>
  );
}
