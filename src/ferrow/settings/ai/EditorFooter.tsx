/*
 * Gives the settings editors a common footer, with a hint while there are unsaved changes.
 */
import type { ReactNode } from "react";
import { Button } from "../../core/kit/Button";
import { SettingsFooter } from "../settings-card";

interface EditorFooterProps {
  isEdited: boolean;
  isSaving: boolean;
  saveText: string;
  onDiscard(): void;
  onSave(): void;
  /** Further buttons, before these. */
  children?: ReactNode;
}

/**
 * Discard shows only for an edit, and both buttons are locked during a save. Children are passed
 * through as they are, so a caller must disable its own buttons.
 */
export const EditorFooter = ({
  isEdited,
  isSaving,
  saveText,
  onDiscard,
  onSave,
  children,
}: EditorFooterProps) => (
  <SettingsFooter hint={isEdited ? "You have unsaved changes" : undefined}>
    {children}
    {isEdited && (
      <Button variant="ghost" size="xs" disabled={isSaving} onClick={onDiscard}>
        Discard
      </Button>
    )}
    <Button size="xs" disabled={isSaving || !isEdited} onClick={onSave}>
      {isSaving ? "Saving…" : saveText}
    </Button>
  </SettingsFooter>
);
