/*
 * Puts the open note together: header, save banner, text with its title, and the panels over it.
 * Links and attachments are loaded once here and passed down, so the counts in the header, the
 * editor's chips and the panels agree.
 */
import type { CloudNote } from "common/cloud-notes";
import { useIsMobile } from "@/core/ui";
import { useNoteAttachments } from "../attachments/useNoteAttachments";
import { useNoteLinks } from "../links/useNoteLinks";
import { useCloudNotes } from "../state/CloudNotesProvider";
import { DocumentBody } from "./DocumentBody";
import { DocumentHeader } from "./DocumentHeader";
import { DocumentPanels } from "./DocumentPanels";
import { PhoneDetails } from "./PhoneDetails";
import { SaveBanner } from "./SaveBanner";
import { TitleField } from "./TitleField";

export function OpenDocument({ note }: { note: CloudNote }) {
  const isPhone = useIsMobile();
  // Used as the key of the body, so a new value mounts a fresh editor. The note's id would not do:
  // a new note gets another one once it is stored, and the remount would interrupt the typing.
  const openedAs = useCloudNotes((state) => state.openedAs);
  const links = useNoteLinks(note);
  const attachments = useNoteAttachments(note.id);
  return (
    <>
      <DocumentHeader note={note} links={links} attachmentCount={attachments.list.length} />
      <SaveBanner />
      <div className="relative flex min-h-0 flex-1">
        <DocumentBody key={openedAs} uploadAttachment={attachments.upload} openAttachment={attachments.open}>
          <TitleField noteId={note.id} />
          {isPhone && <PhoneDetails links={links} />}
        </DocumentBody>
      </div>
      <DocumentPanels note={note} links={links} attachments={attachments} />
    </>
  );
}
