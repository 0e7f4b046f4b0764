import { X } from "lucide-react";
import type { ReactNode } from "react";
import { classes, Drawer, IconButton, LAYERS } from "@/core/ui";

interface NoteSidePanelProps {
  title: string;
  close(): void;
  closeLabel?: string;
  /** Stands between the header and what scrolls. A text field in it takes the focus. */
  tools?: ReactNode;
  wide?: boolean;
  children: ReactNode;
}

const LAYER = { zIndex: LAYERS.sidePanel.zIndex, priority: 70 };

/** The frame of the panels beside the open note. */
export function NoteSidePanel(props: NoteSidePanelProps) {
  const { title, close, closeLabel = `关闭${title}`, tools, wide, children } = props;
  return (
    <Drawer
      side="right"
      layer={LAYER}
      aria-label={title}
      onClose={close}
      startAt="field"
      className={classes("max-md:w-full", wide ? "w-2xl" : "w-96")}
    >
      <header className="flex h-12 shrink-0 items-center justify-between border-line border-b pr-2 pl-4 max-md:h-[54px]">
        <h2 className="font-semibold text-lg">{title}</h2>
        <IconButton label={closeLabel} onClick={close}>
          <X size={18} />
        </IconButton>
      </header>
      {tools && <div className="flex shrink-0 gap-2 px-4 pt-3 pb-1">{tools}</div>}
      <div className="min-h-0 flex-1 overflow-y-auto p-2">{children}</div>
    </Drawer>
  );
}
