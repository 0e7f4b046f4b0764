/*
 * Lays out the list, a movable divider and the reader, and decides from the address and the screen
 * width which view they form. The open thread and the full reading mode live in the address, so
 * the buttons and the double click only change the address, and the view follows from it. The
 * share of the list is local state that starts from the stored value.
 */
import { ArrowLeft, Mail, Maximize2, Minimize2, X } from "lucide-react";
import { type CSSProperties, type MouseEvent, type ReactNode, useEffect, useRef, useState } from "react";
import { useIsMobile } from "@/core/ui/viewport";
import { readAddressKey, setAddressKeys, showThread, useAddressKey } from "../core/address";
import { IconButton } from "../core/kit/Button";
import { ListDivider, storedListShare } from "./ListDivider";

type MailView = "expanded" | "split" | "detail" | "list";

const expand = () => setAddressKeys({ reading: "full" });
const shrink = () => setAddressKeys({ reading: null });
const close = () => showThread(null);

/** A row's thread may open only after the double click, when its mailbox has become the active one. */
function useExpansionByDoubleClick(threadId: string | null) {
  // The thread that was double clicked but is not open yet. As a ref it causes no render; the
  // effect compares it when threadId changes. With no thread open, null never equals the undefined
  // of an empty ref, so nothing expands.
  const pendingId = useRef<string>(undefined);
  useEffect(() => {
    if (threadId !== pendingId.current) return;
    pendingId.current = undefined;
    expand();
  }, [threadId]);

  return {
    onClickCapture() {
      // A new click gives up an expansion still awaited, so that a thread chosen later does not
      // open in full. The clicks of a double click come before its dblclick event, so they can't
      // clear what that sets.
      pendingId.current = undefined;
    },
    onDoubleClickCapture({ target }: MouseEvent) {
      // Finds the nearest match going outwards. A button, input or link inside a row is met before
      // the row and normally has no thread id, so a double click on it expands nothing.
      const id = (target as Element).closest<HTMLElement>("[data-thread-id], button, input, a")?.dataset
        .threadId;
      // If the clicks have already opened the thread, threadId will not change again and the
      // effect would not run, so it expands at once.
      if (id === readAddressKey("threadId")) expand();
      else pendingId.current = id;
    },
  };
}

/** Over the reader's toolbar, which leaves them its end, or on a phone its beginning. */
function ReaderControls({ view, isWide }: { view: MailView; isWide: boolean }) {
  if (!isWide)
    return (
      <div className="absolute top-0 left-1 z-10 flex h-12 items-center">
        <IconButton label="返回列表" onClick={close}>
          <ArrowLeft />
        </IconButton>
      </div>
    );
  // On a wide screen with a thread open the view is either "split" or "expanded", so the second
  // case always leads back from the full view.
  const [label, Icon, act] =
    view === "split" ? ["展开阅读", Maximize2, expand] : ["返回分栏", Minimize2, shrink];
  return (
    <div className="absolute top-0 right-2 z-10 flex h-12 items-center">
      <IconButton label={label} title={view === "split" ? "展开阅读（也可双击邮件）" : label} onClick={act}>
        <Icon />
      </IconButton>
      <IconButton label="关闭邮件预览" onClick={close}>
        <X />
      </IconButton>
    </div>
  );
}

const NothingOpen = () => (
  <div className="flex h-full flex-col items-center justify-center gap-2 p-6 text-center">
    <Mail className="mb-1 size-7 text-faint" strokeWidth={1.5} />
    <h2 className="font-medium text-lg">选择一封邮件开始阅读</h2>
    <p className="text-muted text-sm">单击预览 · 双击展开</p>
  </div>
);

interface MailReadingLayoutProps {
  list: ReactNode;
  reader: ReactNode;
}

export function MailReadingLayout({ list, reader }: MailReadingLayoutProps) {
  const threadId = useAddressKey("threadId");
  const reading = useAddressKey("reading");
  const isWide = !useIsMobile();
  // Passed as a function, so the storage is read once on mounting and not on every render.
  const [share, setShare] = useState(storedListShare);
  const expansion = useExpansionByDoubleClick(threadId);
  // A full reading mode left behind without a thread is removed, else the next single click would
  // open its thread expanded.
  useEffect(() => {
    // The address itself: the next thread may have opened since this was drawn.
    if (reading && !threadId && !readAddressKey("threadId")) shrink();
  }, [threadId, reading]);

  // The order matters: a thread read in full is "expanded" even on a phone. Otherwise a wide
  // screen is "split" with or without a thread, and a narrow one shows "detail" or "list".
  const view: MailView =
    threadId && reading === "full" ? "expanded" : isWide ? "split" : threadId ? "detail" : "list";
  return (
    <section
      aria-label="邮件分栏工作区"
      data-view={view}
      className="mail-reading-layout"
      style={{ "--list-share": `${share}%` } as CSSProperties}
    >
      <div id="mail-list" {...expansion}>
        {list}
      </div>
      <ListDivider share={share} onChange={setShare} />
      <div id="mail-reader">
        {threadId ? (
          <>
            <ReaderControls view={view} isWide={isWide} />
            {reader}
          </>
        ) : (
          <NothingOpen />
        )}
      </div>
    </section>
  );
}
