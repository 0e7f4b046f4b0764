import { ExternalLink } from "lucide-react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { LAYERS } from "../../ui";
import type { EditorSession } from "../session";

/** The address of the link at the caret. A click in the document edits the link, one here opens it. */
export function LinkHint({ session }: { session: EditorSession }) {
  const link = useStore(session.view, (view) => view.link);
  if (!link?.isConnected) return null;
  const box = link.getBoundingClientRect();
  return createPortal(
    <a
      href={link.href}
      target="_blank"
      rel="noreferrer"
      title="打开链接"
      data-editor-floating
      data-popover
      style={{
        top: box.bottom + 4,
        left: Math.max(8, Math.min(box.left, window.innerWidth - 328)),
        zIndex: LAYERS.popover.zIndex,
      }}
      className="fixed flex h-8 max-w-80 items-center gap-1.5 rounded-md border border-line bg-raised px-2 text-accent text-sm shadow-floating hover:bg-hover max-md:h-11"
    >
      <ExternalLink size={14} className="shrink-0" />
      <span className="truncate">{link.href.replace(/^https?:\/\/|^mailto:/, "")}</span>
    </a>,
    document.body,
  );
}
