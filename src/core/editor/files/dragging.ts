/*
 * Serves two kinds of drag with one set of listeners. A block drag is remembered in a shared
 * variable from its start until it ends or drops, and dragover and drop read it to tell such a
 * drag from foreign content. Whatever no branch claims is left to the browser's own handling.
 */
import { type BlockDrag, dropBlocks, startBlockDrag } from "../blocks/moving";
import { dragSelection } from "../clipboard/copying";
import { releaseDragged } from "../clipboard/dropping";
import type { EditorSession } from "../session";
import { insertFile } from "./uploads";

/**
 * Until the drop, browsers keep the list of files empty, so the kind of the items has to tell.
 */
const carriesFiles = (transfer: DataTransfer | null) =>
  !!transfer && (transfer.files.length > 0 || [...transfer.items].some((item) => item.kind === "file"));

/** Files that are dragged into the document, and blocks that are dragged inside it. */
export function listenToDragging(session: EditorSession, signal: AbortSignal) {
  const { root, view } = session;
  let dragged: BlockDrag | undefined;
  const listen = (
    type: "dragstart" | "dragenter" | "dragover" | "dragleave" | "dragend" | "drop",
    listener: (event: DragEvent) => void,
  ) => root.addEventListener(type, listener, { signal });

  listen("dragstart", (event) => {
    dragged = startBlockDrag(event, session);
    if (!dragged) dragSelection(event, root);
  });
  listen("dragenter", (event) => {
    if (!carriesFiles(event.dataTransfer)) return;
    event.preventDefault();
    const { uploadImage, uploadAttachment } = session.props;
    if (uploadImage || uploadAttachment) view.setState({ filesOver: true });
  });
  listen("dragover", (event) => {
    // Browsers refuse a drop where dragover was not cancelled.
    if (dragged || carriesFiles(event.dataTransfer)) event.preventDefault();
  });
  listen("dragleave", (event) => {
    // This event also fires between elements inside the document; only a pointer that went
    // outside, or to nothing, ends the hint.
    if (!root.contains(event.relatedTarget as Node | null)) view.setState({ filesOver: false });
  });
  listen("dragend", () => {
    dragged = undefined;
    view.setState({ filesOver: false });
    releaseDragged(session);
  });
  listen("drop", (event) => {
    view.setState({ filesOver: false });
    // Of several files only the first is inserted.
    const file = event.dataTransfer?.files[0];
    if (file) {
      event.preventDefault();
      void insertFile(session, file);
    } else if (dragged && dropBlocks(event, session, dragged)) {
      event.preventDefault();
    }
    dragged = undefined;
  });
}
