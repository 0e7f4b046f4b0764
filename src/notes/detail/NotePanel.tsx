import { X } from "lucide-react";
import { type ReactNode, useId, useRef } from "react";
import { Drawer, IconButton, LAYERS, PaneResizer, useIsMobile, usePaneWidth } from "@/core/ui";

interface NotePanelProps {
  title: string;
  closeLabel: string;
  /** Beside the title. */
  status?: ReactNode;
  /** Before the close button. */
  actions?: ReactNode;
  /** Disables the close button. */
  busy?: boolean;
  onClose(): void;
  children: ReactNode;
}

/** Where an open note shows: over the right side of the page, on phones over all of it. */
export function NotePanel({ title, closeLabel, status, actions, busy, onClose, children }: NotePanelProps) {
  const isPhone = useIsMobile();
  const content = useRef<HTMLDivElement>(null);
  const heading = useId();
  const pane = usePaneWidth({
    prefKey: "quickNotesDetailPaneWidth",
    defaultWidth: 480,
    minWidth: 360,
    maxWidth: 760,
    direction: -1,
  });

  return (
    <Drawer
      side="right"
      layer={LAYERS.sidePanel}
      aria-labelledby={heading}
      onClose={onClose}
      // The arrow keys then scroll what there is to read.
      startAt={content}
      backdrop={{ className: "bg-backdrop/40" }}
      beside={<PaneResizer label="调整随手记延伸记录栏宽度" pane={pane} breakpoint="lg" />}
      style={isPhone ? undefined : { width: pane.width }}
      className="bg-page max-md:w-full"
    >
      <header className="flex h-12 shrink-0 items-center gap-2 border-line border-b pr-2.5 pl-5 max-md:h-[54px] max-md:pl-4">
        <h2 id={heading} className="shrink-0 font-semibold text-lg">
          {title}
        </h2>
        <div className="min-w-0 flex-1 truncate">{status}</div>
        {actions}
        <IconButton label={closeLabel} title="关闭 · Esc" disabled={busy} onClick={onClose}>
          <X size={18} />
        </IconButton>
      </header>
      <div
        ref={content}
        tabIndex={-1}
        data-printed
        className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-5 pb-8 outline-none max-md:px-4"
      >
        {children}
      </div>
    </Drawer>
  );
}
