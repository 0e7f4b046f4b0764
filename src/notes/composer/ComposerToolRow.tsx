/*
 * Arranges the composer's text tools and its record button, with one row on wide screens and a
 * foldable row above the buttons on phones. Which panels are open is kept in the notes store, so
 * the buttons here only switch flags and the composer shows the panels. Formatting goes back to
 * the caller through format, while recording calls the store directly.
 */
import { ChevronDown, ChevronUp, Hash, PenLine } from "lucide-react";
import { Button, classes, IconButton, keepFocus, useIsMobile } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import type { InlineFormat } from "./inline-formats";
import { NoteFormatToolbar } from "./NoteFormatToolbar";
import { TAG_PICKER_ID } from "./NoteTagPicker";

interface ComposerToolRowProps {
  format(kind: InlineFormat): void;
}

/** The composer's foot. On phones the tools fold away and leave the room to the text. */
export function ComposerToolRow({ format }: ComposerToolRowProps) {
  const isPhone = useIsMobile();
  const moreToolsOpen = useNotes((state) => state.moreToolsOpen);
  // Wide screens ignore moreToolsOpen and keep the text tools in view.
  if (!isPhone)
    return (
      <div className="-ml-2 mt-1 flex items-center gap-1">
        <TextTools format={format} />
        <span className="mr-2 ml-auto text-faint text-xs max-lg:hidden">⌘⇧N 快速记录</span>
        <RecordButton className="max-lg:ml-auto" />
      </div>
    );
  return (
    <div className="shrink-0">
      {moreToolsOpen && (
        <div className="flex items-center">
          <TextTools format={format} />
        </div>
      )}
      <div className="flex items-center justify-between pt-2">
        <MoreToolsButton />
        <RecordButton />
      </div>
    </div>
  );
}

/**
 * The tag picker and the templates exclude each other: opening either one closes the other in the
 * same update, and a second press closes it again.
 */
function TextTools({ format }: ComposerToolRowProps) {
  const store = useNotesStore();
  const tagPickerOpen = useNotes((state) => state.tagPickerOpen);
  const templatePanelOpen = useNotes((state) => state.templatePanelOpen);
  return (
    <>
      <NoteFormatToolbar format={format} />
      <IconButton
        label="插入标签"
        active={tagPickerOpen}
        aria-controls={TAG_PICKER_ID}
        aria-expanded={tagPickerOpen}
        className="md:size-7"
        onClick={() => store.setState({ tagPickerOpen: !tagPickerOpen, templatePanelOpen: false })}
      >
        <Hash size={15} />
      </IconButton>
      <Button
        kind="quiet"
        size="sm"
        aria-pressed={templatePanelOpen}
        className={classes(templatePanelOpen && "bg-accent-soft text-accent")}
        onClick={() => store.setState({ templatePanelOpen: !templatePanelOpen, tagPickerOpen: false })}
      >
        模板
      </Button>
    </>
  );
}

/**
 * Folding or unfolding also closes the picker and the templates, as the buttons that would close
 * them disappear with the tools.
 */
function MoreToolsButton() {
  const store = useNotesStore();
  const isOpen = useNotes((state) => state.moreToolsOpen);
  return (
    <Button
      kind="quiet"
      aria-label="随手记编辑工具"
      aria-expanded={isOpen}
      icon={isOpen ? <ChevronDown size={16} /> : <ChevronUp size={16} />}
      // A press must leave the focus, and with it the keyboard, to the editor.
      onMouseDown={keepFocus}
      onClick={() =>
        store.setState({ moreToolsOpen: !isOpen, tagPickerOpen: false, templatePanelOpen: false })
      }
    >
      {isOpen ? "收起" : "更多"}
    </Button>
  );
}

function RecordButton({ className }: { className?: string }) {
  const store = useNotesStore();
  const uploading = useNotes((state) => state.uploading);
  // Spaces and line breaks alone cannot be recorded. A running upload blocks the button too, since
  // its image is not in the draft yet.
  const isEmpty = useNotes((state) => state.draft.trim() === "");
  // Busy only while a save runs and the draft is blank. If the user types "d" during the save, the
  // draft is no longer blank and the button is ready for the next note.
  const isRecording = useNotes((state) => state.saving && state.draft.trim() === "");
  return (
    <Button
      kind="primary"
      busy={isRecording}
      disabled={isEmpty || uploading}
      icon={<PenLine size={14} />}
      className={className}
      onClick={store.createNote}
    >
      {isRecording ? "记录中" : "记录"}
    </Button>
  );
}
