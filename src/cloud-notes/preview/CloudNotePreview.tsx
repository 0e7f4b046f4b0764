import { BookOpen } from "lucide-react";
import { useMemo } from "react";
import { LINE_SPACING, type LineSpacing } from "@/core/markdown/editor-shared";
import { reloadAuthorizedImages } from "../editor/image-addresses";
import { hideNoteText } from "../editor/markdown/hideNoteText";
import { renderPreviewBlocks } from "./preview-blocks";

const watchImages = (article: HTMLElement) => reloadAuthorizedImages(article);

export function CloudNotePreview({
  title,
  content,
  formatted,
  lineSpacing,
}: {
  title: string;
  content: string;
  /** The latest HTML of the note. */
  formatted: string;
  lineSpacing: LineSpacing;
}) {
  const blocks = useMemo(() => renderPreviewBlocks(hideNoteText(content, formatted)), [content, formatted]);
  return (
    <article
      ref={watchImages}
      className="cloud-note-preview pb-10"
      data-line-spacing={lineSpacing}
      style={{ lineHeight: LINE_SPACING[lineSpacing] }}
    >
      <p className="flex h-10 items-center gap-1.5 border-line border-b text-muted text-xs">
        <BookOpen size={14} />
        阅读预览
      </p>
      <div className="note-document cloud-note-page">
        {content.trim() ? blocks : <p className="text-faint">还没有正文内容。</p>}
      </div>
      <span className="sr-only">{title}</span>
    </article>
  );
}
