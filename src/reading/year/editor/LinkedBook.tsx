/*
 * Shows the WeRead book linked to the record that is being edited, with its progress beside the
 * status in the form. From here the user can open the book in the WeRead app or on the web, check
 * it again, or take over its status. Both ways out set checksOnReturn in the editor store, and a
 * focus listener turns that into one check when the window is active again.
 */
import { bookReadingStatus, type ReadingBook } from "common/reading";
import { RefreshCw } from "lucide-react";
import { useEffect } from "react";
import { desktopBridge } from "@/core/host";
import { Button, buttonLook, OutsideLink } from "@/core/ui";
import { Cover } from "../../pieces";
import { readingAppLink, readingBrowserLink } from "../../rules/links";
import { LONG_STATUS_LABELS, weReadProgressText } from "../../rules/year";
import { useEditor, useEditorStore } from "../state/context";

const RETURN_CHECK_MS = 400;

/**
 * With a desktop bridge the link goes to a new window; otherwise the current window navigates to
 * it.
 */
function openReadingAppLink(link: string) {
  if (desktopBridge()) window.open(link, "_blank", "noopener,noreferrer");
  else window.location.href = link;
}

function useCheckOnReturn() {
  const { getState, setState, recheckWeReadBook } = useEditorStore();
  // Reads the flag through getState when focus arrives, so the listener need not be attached again
  // whenever the flag changes.
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>;
    function onFocus() {
      if (!getState().checksOnReturn) return;
      // Cleared before the check is scheduled, so one visit leads to one check, however often the
      // window gets focus afterwards.
      setState({ checksOnReturn: false });
      timer = setTimeout(() => recheckWeReadBook(true), RETURN_CHECK_MS);
    }
    window.addEventListener("focus", onFocus);
    return () => {
      // Drops a check that is still waiting when the component goes away within the 400 ms.
      clearTimeout(timer);
      window.removeEventListener("focus", onFocus);
    };
  }, [getState, setState, recheckWeReadBook]);
}

export function LinkedBook({ book }: { book: ReadingBook }) {
  const { setState, recheckWeReadBook, adoptWeReadStatus } = useEditorStore();
  // The status now chosen in the form. Once it equals the one derived from the book, the button
  // that adopts the WeRead status is disabled.
  const status = useEditor((state) => state.form.status);
  const isBusy = useEditor((state) => state.isWeReadBusy);
  const appLink = readingAppLink(book);
  const isOffShelf = book.source_removed;
  // The keys are the labels on the page, and their order here is the order in which they are
  // shown.
  const compared = { 本地年度记录: LONG_STATUS_LABELS[status], 微信读书进度: weReadProgressText(book) };
  useCheckOnReturn();

  function openApp(link: string) {
    const message = isOffShelf
      ? "请在微信读书中加入书架，返回后将自动检查"
      : "已打开微信读书 App，返回后将自动检查最新进度";
    // Set before the link is opened, since opening it may take the focus away at once.
    setState({ checksOnReturn: true, message });
    openReadingAppLink(link);
  }

  function noteWebVisit() {
    const message = isOffShelf
      ? "请在网页版加入书架，返回后将自动检查"
      : "已打开微信读书网页版，返回后将自动检查最新进度";
    // Only notes the visit; the link that calls this does the opening through its own href.
    setState({ checksOnReturn: true, message });
  }

  return (
    <>
      <div className="flex gap-3">
        <Cover title={book.title} address={book.cover} size="lg" />
        <div className="flex min-w-0 flex-1 flex-col">
          <p className="text-faint text-xs">
            {isOffShelf ? "微信读书书城 · 未在书架" : "微信读书 · 已在书架"}
          </p>
          <p className="truncate font-medium">{book.title}</p>
          <p className="truncate text-muted text-xs">{book.author || "作者未记录"}</p>
          <dl className="mt-auto grid grid-cols-2 gap-2 pt-2">
            {Object.entries(compared).map(([name, text]) => (
              <div key={name} className="rounded-md bg-hover px-2.5 py-1.5">
                <dt className="text-faint text-xs">{name}</dt>
                <dd className="text-sm">{text}</dd>
              </div>
            ))}
          </dl>
        </div>
      </div>
      <div className="flex flex-wrap gap-2">
        {appLink && (
          <Button size="sm" onClick={() => openApp(appLink)}>
            {isOffShelf ? "去 App 加入书架" : "打开微信读书 App"}
          </Button>
        )}
        <OutsideLink
          href={readingBrowserLink(book)}
          onClick={noteWebVisit}
          className={buttonLook("plain", "sm")}
        >
          打开网页版
        </OutsideLink>
        <Button size="sm" icon={<RefreshCw size={14} />} busy={isBusy} onClick={() => recheckWeReadBook()}>
          重新检查
        </Button>
        <Button
          size="sm"
          disabled={status === bookReadingStatus(book)}
          onClick={() => adoptWeReadStatus(book)}
        >
          采用微信读书状态
        </Button>
      </div>
    </>
  );
}
