import type { ReactNode } from "react";
import { LAYERS, MobileSheet } from "@/core/ui";

interface KBModalProps {
  title: string;
  onClose(): void;
  /** Refuses every way of closing. */
  busy?: boolean;
  /** For long texts and texts side by side. */
  wide?: boolean;
  children: ReactNode;
}

/** The dialog of the knowledge pages: a card, and on phones a sheet. Whoever types at once types into its first field. */
export const KBModal = ({ title, onClose, busy, wide, children }: KBModalProps) => (
  <MobileSheet
    desktopDialog
    bottomSheet
    focusInput
    title={title}
    closeLabel="关闭"
    priority={LAYERS.sidePanel.priority}
    className={wide ? "md:max-w-4xl" : "md:max-w-lg"}
    onClose={() => busy || onClose()}
  >
    {children}
  </MobileSheet>
);
