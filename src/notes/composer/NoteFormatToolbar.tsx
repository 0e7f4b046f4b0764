/*
 * Draws one button for each inline format and reports the pressed kind to its caller, which
 * applies it to the editor. Labels and order come from the shared format tables; only the look is
 * decided here.
 */
import { keepFocus } from "@/core/ui";
import { INLINE_FORMAT_KINDS, INLINE_FORMATS, type InlineFormat } from "./inline-formats";

/**
 * Typed as a full record, so a new InlineFormat without an entry here fails the type check.
 */
const LOOKS: Record<InlineFormat, string> = {
  bold: "font-semibold",
  italic: "italic",
  strikethrough: "",
  code: "font-mono text-xs",
};

/** The formats that act on the editor's selection, which keeps the focus. */
export function NoteFormatToolbar({ format }: { format(kind: InlineFormat): void }) {
  return (
    <div role="toolbar" aria-label="Markdown 格式" className="flex items-center">
      {INLINE_FORMAT_KINDS.map((kind) => {
        const { label, title } = INLINE_FORMATS[kind];
        return (
          <button
            key={kind}
            type="button"
            title={title}
            aria-label={title}
            onMouseDown={keepFocus}
            onClick={() => format(kind)}
            className={`inline-flex size-7 items-center justify-center rounded-md text-muted text-sm transition-colors hover:bg-hover hover:text-ink active:bg-pressed max-md:size-11 max-md:text-lg ${LOOKS[kind]}`}
          >
            {label}
          </button>
        );
      })}
    </div>
  );
}
