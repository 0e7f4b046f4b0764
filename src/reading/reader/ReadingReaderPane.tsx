import type { ReadingBook } from "common/reading";
import { ArrowLeft, ArrowUpRight, BookOpen, NotebookText, RotateCw, X } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { desktopBridge } from "@/core/host";
import { useAuth } from "@/core/session";
import { Button, EmptyState, IconButton, LoadingState } from "@/core/ui";
import { readingBrowserLink, readingReaderUrl } from "../rules/links";
import { useEmbeddedReader } from "./useEmbeddedReader";

interface ReadingReaderPaneProps {
  book: ReadingBook;
  onClose(): void;
  /** What the notes panel holds. */
  children: ReactNode;
}

export function ReadingReaderPane({ book, onClose, children }: ReadingReaderPaneProps) {
  const { user } = useAuth();
  // Taken once: a shell may hand out a new object at each look, which would open the view again.
  const [bridge] = useState(() => desktopBridge()?.wereadReader);
  // Undefined if the book has no fitting https link. The link for the browser has a wider rule and
  // falls back to a search for the title, so openInBrowser has an address in either case.
  const url = readingReaderUrl(book);
  // The user's id may be undefined, and the hook opens no view until there is one.
  const { area, viewState, reload } = useEmbeddedReader({ bridge, url, userId: user?.id });
  const [notesOpen, setNotesOpen] = useState(false);
  // Ties the toggle button to the panel through aria-controls, with an id of its own for each
  // pane.
  const notesId = useId();
  const openInBrowser = () => window.open(readingBrowserLink(book), "_blank", "noopener,noreferrer");

  // The checks run from the most basic lack to the latest failure: no shell, no address, still
  // opening, failed to open. The order matters, because without a shell or an address the hook
  // leaves viewState at "loading", and the page would seem to load for ever.
  function placeholder() {
    const told = (title: string, text: ReactNode, button?: string) => (
      <EmptyState
        icon={<BookOpen size={28} strokeWidth={1.5} />}
        title={title}
        action={
          button && (
            <Button kind="primary" onClick={openInBrowser}>
              {button}
            </Button>
          )
        }
      >
        {text}
      </EmptyState>
    );
    if (!bridge) {
      const text = "桌面端新版支持在这里打开微信读书官方阅读器。网页端可在微信读书继续，返回后更新笔记。";
      return told("在桌面端软件内阅读", text, "打开微信读书");
    }
    // No button is passed here, as the text points to the browser button in the header, which
    // stays in place.
    if (!url) return told("暂未取得官方阅读入口", "请先同步这本书，再重新打开。也可使用浏览器入口继续。");
    // Each status but "error" keeps the loading line, also once the page is open, since the
    // shell's view then lies over it.
    if (viewState.status !== "error")
      return <LoadingState label="正在打开官方阅读页，可在阅读区扫码登录。" />;
    return told("官方阅读页暂时无法打开", <p role="alert">{viewState.error}</p>, "在浏览器继续");
  }

  return (
    <div className="flex min-h-0 min-w-0 flex-1 flex-col">
      <header className="flex flex-wrap items-center gap-x-4 gap-y-1 border-line border-b px-4 py-2">
        <div className="min-w-40 flex-1">
          <h1 className="truncate font-semibold text-lg">{book.title}</h1>
          <p className="text-faint text-xs">{bridge ? "官方网页阅读区" : "微信读书阅读入口"}</p>
        </div>
        <div className="flex flex-wrap gap-1">
          <Button
            kind="quiet"
            icon={<NotebookText size={14} />}
            aria-expanded={notesOpen}
            aria-controls={notesId}
            onClick={() => setNotesOpen(!notesOpen)}
          >
            {notesOpen ? "收起笔记" : "阅读笔记"}
          </Button>
          {bridge && url && (
            <Button kind="quiet" icon={<RotateCw size={14} />} onClick={reload}>
              重新加载
            </Button>
          )}
          <Button kind="quiet" icon={<ArrowUpRight size={14} />} onClick={openInBrowser}>
            浏览器阅读
          </Button>
          <Button icon={<ArrowLeft size={14} />} onClick={onClose}>
            返回读书
          </Button>
        </div>
      </header>
      <div className="flex min-h-0 flex-1 max-[901px]:flex-col">
        <div ref={area} data-reading-area className="min-h-0 min-w-0 flex-1 overflow-y-auto">
          {placeholder()}
        </div>
        {notesOpen && (
          <aside
            id={notesId}
            aria-label="阅读笔记"
            className="flex shrink-0 flex-col border-line bg-panel max-[901px]:max-h-[40%] max-[901px]:border-t min-[901px]:w-[clamp(280px,26vw,360px)] min-[901px]:border-l"
          >
            <div className="flex items-center justify-between py-1.5 pr-2 pl-4">
              <h2 className="font-semibold">阅读笔记</h2>
              <IconButton label="关闭阅读笔记" onClick={() => setNotesOpen(false)}>
                <X size={16} />
              </IconButton>
            </div>
            {/* On a phone the last note can be scrolled clear of the button for new things. */}
            <div className="min-h-0 overflow-y-auto px-4 pb-4 max-md:pb-20">{children}</div>
          </aside>
        )}
      </div>
    </div>
  );
}
