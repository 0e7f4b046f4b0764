import { attachNoteImage } from "../../markdown/attachNoteImage";
import { isImageFile } from "../../markdown/editor-shared";
import { createChip } from "../../markdown/note-elements";
import type { EditorSession } from "../session";
import { placeElement, savedSelection } from "./placing";

/** What an upload answers. A failed one places nothing: telling the user is up to whoever stores the files. */
const answerOf = <Answer>(upload: Promise<Answer>) => upload.catch(() => undefined);

/** Uploads an image and shows it where the selection stood. Answers whether an image came of it. */
export async function insertImage(session: EditorSession, file: File | undefined): Promise<boolean> {
  if (!isImageFile(file)) return false;
  const { uploadImage, onFileRefused } = session.props;
  if (!uploadImage) {
    onFileRefused?.();
    return false;
  }
  const range = savedSelection(session.root);
  const url = await answerOf(uploadImage(file));
  if (!url || !session.isMounted) return false;
  const image = document.createElement("img");
  attachNoteImage(image, url);
  image.alt = file.name;
  image.className = "cloud-rich-image";
  session.changeAndSave(() => placeElement(session.root, image, range));
  return true;
}

/** Stores a file with the note and names it in a chip where the selection stood. */
export async function insertAttachment(session: EditorSession, file: File | undefined) {
  if (!file) return;
  const { uploadAttachment, onFileRefused } = session.props;
  if (!uploadAttachment) return onFileRefused?.();
  const range = savedSelection(session.root);
  const record = await answerOf(uploadAttachment(file));
  if (!record || !session.isMounted) return;
  const chip = createChip(document, {
    id: record.id,
    name: record.original_name,
    mime: record.mime_type ?? "",
  });
  session.changeAndSave(() => placeElement(session.root, chip, range));
}

export const insertFile = (session: EditorSession, file: File | undefined) =>
  isImageFile(file) ? insertImage(session, file) : insertAttachment(session, file);
