import { X } from "lucide-react";
import { classes, IconButton } from "@/core/ui";
import { outlineOf } from "./outlineOf";

const HEADINGS = ":is(#cloud-note-rich-editor > *, .cloud-note-preview *):is(h1, h2, h3, h4)";

function showHeading(index: number) {
  // An empty heading has no entry, but a picture alone has one.
  const heading = [...document.querySelectorAll<HTMLElement>(HEADINGS)].filter(
    (one) => one.textContent?.trim() || one.querySelector("img"),
  )[index];
  // At once: the blocks on the way have only estimated heights, and a glide over them would end elsewhere.
  heading?.scrollIntoView({ block: "center" });
  heading?.focus({ preventScroll: true });
}

export function CloudNoteOutline({
  content,
  formatted,
  mobile,
  close,
}: {
  content: string;
  /** The HTML of the note, if there is one. */
  formatted: string;
  mobile: boolean;
  close(): void;
}) {
  const entries = outlineOf(content, formatted);
  return (
    <aside
      aria-label="文档目录"
      className={classes(
        "flex flex-col border-line",
        mobile
          ? "absolute inset-3 z-20 rounded-xl border bg-raised shadow-floating"
          : "w-60 shrink-0 border-l",
      )}
    >
      <header className="flex items-center justify-between py-2 pr-2 pl-4 font-medium text-sm">
        文档目录
        <IconButton label="关闭文档目录" onClick={close}>
          <X size={16} />
        </IconButton>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-4">
        {entries.length === 0 && (
          <p className="px-2 text-faint text-sm">添加一级至四级标题后，目录会自动生成。</p>
        )}
        {entries.map(({ level, title, number }, index) => (
          <button
            key={number}
            type="button"
            title={`${number} ${title}`}
            aria-label={`${number} ${title}`}
            style={{ paddingLeft: 8 + 16 * (level - 1) }}
            className="flex h-8 w-full items-center gap-2 rounded-md pr-2 text-left text-sm hover:bg-hover max-md:h-11"
            onClick={() => {
              showHeading(index);
              if (mobile) close();
            }}
          >
            <span className="text-faint text-xs tabular-nums">{number}</span>
            <span className="truncate">{title}</span>
          </button>
        ))}
      </div>
    </aside>
  );
}
