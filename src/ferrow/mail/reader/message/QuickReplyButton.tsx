/*
 * A small outlined button with an icon, a text and, from medium width up, the key of its shortcut.
 */
import type { ReactNode } from "react";
import { Button } from "../../../core/kit/Button";
import { KeyCap } from "../../../core/kit/display";

interface QuickReplyButtonProps {
  icon: ReactNode;
  text: string;
  /**
   * Only shown and announced to assistive technology; the key press is not handled here.
   */
  shortcut?: string;
  onClick(): void;
}

export const QuickReplyButton = ({ icon, text, shortcut, onClick }: QuickReplyButtonProps) => (
  <Button variant="outline" size="xs" className="font-normal" aria-keyshortcuts={shortcut} onClick={onClick}>
    {icon}
    {text}
    {shortcut && (
      <KeyCap aria-hidden className="-mr-1 ml-0.5 max-md:hidden">
        {shortcut}
      </KeyCap>
    )}
  </Button>
);
