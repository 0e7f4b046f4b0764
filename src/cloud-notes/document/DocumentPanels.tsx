/*
 * Mounts the dialogs and panels that belong to the open note, most of them for as long as their
 * flag in the store is set. Links and attachments are handed down from the parent, so the panels
 * work on the same lists as the header and the editor. Choosing a note in the link picker writes
 * into the draft, from where the text reaches the editor.
 */
import type { CloudNote, CloudNoteOption } from "common/cloud-notes";
import { CloudNoteAttachmentPreview } from "../attachments/CloudNoteAttachmentPreview";
import { CloudNoteAttachmentsPanel } from "../attachments/CloudNoteAttachmentsPanel";
import type { NoteAttachments } from "../attachments/useNoteAttachments";
import { VersionHistoryPanel } from "../history/VersionHistoryPanel";
import { CloudNoteLinkDialog } from "../links/CloudNoteLinkDialog";
import type { NoteLinks } from "../links/useNoteLinks";
import { CloudNoteLinkPicker } from "../relations/CloudNoteLinkPicker";
import { CloudNoteRelationsPanel } from "../relations/CloudNoteRelationsPanel";
import { withNoteLink } from "../relations/withNoteLink";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { CloudNoteTemplatePanel } from "../templates/CloudNoteTemplatePanel";

interface DocumentPanelsProps {
  note: CloudNote;
  links: NoteLinks;
  attachments: NoteAttachments;
}

/** All that opens over the document. */
export function DocumentPanels({ note, links, attachments }: DocumentPanelsProps) {
  // The functions are taken off the store and called alone, so they must not depend on `this`.
  const { getState, setState, changeCloudDraft, openCloudNote } = useCloudNotesStore();
  const historyOpen = useCloudNotes((state) => state.historyOpen);
  const templatesOpen = useCloudNotes((state) => state.templatesOpen);
  const linkDialogOpen = useCloudNotes((state) => state.linkDialogOpen);
  const relationsOpen = useCloudNotes((state) => state.relationsOpen);
  const pickerOpen = useCloudNotes((state) => state.noteLinkPickerOpen);
  const attachmentsOpen = useCloudNotes((state) => state.attachmentsOpen);
  const closePicker = () => setState({ noteLinkPickerOpen: false });

  // Reads the draft through `getState` at the moment of the choice, so the link goes into the
  // current text without this component rendering at every keystroke.
  function insertLink(option: CloudNoteOption) {
    const insertedContent = withNoteLink(getState().draft.content, option);
    // Set before the draft changes: the editor's `isInserted` compares its new text with
    // `insertedContent`, and must find it there to tell an insertion from other changes.
    setState({ insertedContent, noteLinkPickerOpen: false });
    // The stored HTML belongs to the text before the insertion, so it is emptied. `DocumentBody`
    // still hands the last formatted HTML to the editor separately.
    changeCloudDraft({ content: insertedContent, content_html: "" });
  }

  return (
    <>
      {historyOpen && <VersionHistoryPanel note={note} />}
      {templatesOpen && <CloudNoteTemplatePanel />}
      {linkDialogOpen && (
        <CloudNoteLinkDialog links={links} close={() => setState({ linkDialogOpen: false })} />
      )}
      {relationsOpen && (
        <CloudNoteRelationsPanel
          note={note}
          open={openCloudNote}
          close={() => setState({ relationsOpen: false })}
        />
      )}
      {pickerOpen && <CloudNoteLinkPicker noteId={note.id} choose={insertLink} close={closePicker} />}
      {attachmentsOpen && (
        <CloudNoteAttachmentsPanel
          attachments={attachments}
          close={() => setState({ attachmentsOpen: false })}
        />
      )}
      <CloudNoteAttachmentPreview attachments={attachments} />
    </>
  );
}
