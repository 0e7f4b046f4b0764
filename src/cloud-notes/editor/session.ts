import { Editor } from "@tiptap/core";
import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { type EditorState, TextSelection } from "@tiptap/pm/state";
import type { CloudNoteAttachment } from "common/cloud-notes";
import { onOneLine } from "common/text";
import { afterPaint } from "@/core/afterPaint";
import { caretAfterTyping } from "@/core/caretAfterTyping";
import { holdCopiedPictures, type PictureKeeper } from "@/core/copied-pictures";
import { readForeignHtml } from "@/core/editor/clipboard/foreign-html";
import { type LineSpacing, pickPastedImage } from "@/core/markdown/editor-shared";
import { inertDocument } from "@/core/markdown/inertDocument";
import { sanitizeLegacyNoteHtml } from "@/core/markdown/sanitise";
import { hasTextFocus } from "@/core/ui";
import { isBelowText, writeAtEnd } from "./below-text";
import { copiedText } from "./copied-text";
import { createExtensions, type EditorMenuState } from "./extensions";
import { noteUploadFileName, reloadAuthorizedImages } from "./image-addresses";
import { makeTaskLine } from "./makeTaskLine";
import { openNoteDocument, readCopiedText } from "./markdown/note-document";
import { replaceDocument } from "./replaceDocument";

/** How far the caret keeps from the window's edge, and from the toolbar, which grows with the tools of a table. */
const clearOfToolbar = (room: number, below: number) => ({
  left: room,
  right: room,
  bottom: room,
  get top() {
    const toolbar = document.querySelector<HTMLElement>(".cloud-note-toolbar");
    return Math.max(room, (toolbar?.offsetHeight ?? 0) + below);
  },
});

export interface CloudNoteEditorProps {
  noteId: number;
  value: string;
  /** Loaded in place of `value` unless it is empty. */
  htmlValue: string;
  /** The latest that was not. */
  lastHtml?: string;
  lineSpacing: LineSpacing;
  /** The page stands at its top, so the beginning of a long note may be painted before the rest is read. */
  startsAtTop?: boolean;
  /** Takes the keys as soon as it is there, behind its text. */
  startsWriting?(): boolean;
  onChange(markdown: string, html: string): void;
  /** Whether the writer has put this new `value` in, by other means than the editor. */
  isInserted?(markdown: string): boolean;
  /** Gets the HTML of a new `value` that came without it. */
  onFormatted?(html: string): void;
  onBlur(): void;
  /** Uploads give null after a failure, which the host reports. */
  uploadImage(file: File): Promise<string | null>;
  uploadAttachment?(file: File): Promise<CloudNoteAttachment | null>;
  openAttachment?(attachmentId: number): void;
  openMention?(noteId: number): void;
  createLinkedTodo?(text: string): Promise<boolean>;
}

/** In characters of the stored form: from where a note counts as long, and how much of it fills any window. */
const LONG_NOTE = 20_000;
const BEGINNING = { markdown: 4000, html: 8000 };
/** In bytes of Markdown: from where on laying out the whole note would be felt at every key. */
const LAID_OUT_IN_PARTS = 50_000;

/** Calls back after the next paint, or just before a press or a key that comes sooner. Gives the way to stop. */
function afterPaintOrBeforeInput(callback: () => void) {
  const listening = new AbortController();
  for (const type of ["pointerdown", "keydown"])
    window.addEventListener(type, callback, { capture: true, signal: listening.signal });
  const cancel = afterPaint(callback);
  return () => {
    listening.abort();
    cancel();
  };
}

function cleanPastedHtml(html: string): string {
  // A copy from this editor says so, and keeps its mentions and formats.
  if (html.includes("data-pm-slice")) return sanitizeLegacyNoteHtml(html);
  const holder = inertDocument().createElement("div");
  holder.append(...readForeignHtml(html));
  return sanitizeLegacyNoteHtml(holder.innerHTML);
}

const isParagraph = (node: Node | null) => node?.type.name === "paragraph";

/**
 * Copied Markdown in its form: line by line, a table or a link would fall apart in the stored text. None where the text
 * goes in as it is: a piece of a line begins no block.
 */
function readPastedMarkdown(
  text: string,
  { schema, selection: { $from, $to } }: EditorState,
): Slice | undefined {
  const { content } = readCopiedText(schema, text);
  const { firstChild: first, lastChild: last } = content;
  if (!text.trim().includes("\n")) {
    const isFormatted =
      isParagraph(first) && first?.children.some(({ isText, marks }) => !isText || marks.length > 0);
    return isFormatted ? new Slice(content, 0, 0) : undefined;
  }
  // An empty line takes in the text beside the caret, to which a list or a heading would lose its sign, and the caret
  // behind a table.
  const line = schema.node("paragraph");
  const before = $from.parentOffset > 0 && !isParagraph(first) ? [line] : [];
  const isOpen = last?.type.name === "table" || $to.parentOffset < $to.parent.content.size;
  const behind = isOpen && !isParagraph(last) ? [line] : [];
  return new Slice(Fragment.from([...before, ...content.content, ...behind]), 0, 0);
}

/** The editor of one note. `props` gives the host's latest. */
export function createEditorSession(
  element: HTMLElement,
  props: () => CloudNoteEditorProps,
  onMenu: (menu: EditorMenuState | null) => void,
  onImageTooLate: (file: File) => void,
  onImageUnreadable: () => void,
) {
  let known = { markdown: props().value, html: props().htmlValue };
  /** None while only the beginning is shown: there is then no way to write the note, so none to cut it short. */
  let note: ReturnType<typeof openNoteDocument> | undefined;
  let isPressedBelow = false;
  const { startsAtTop } = props();
  const startsWriting = props().startsWriting?.();
  const beginningFirst = startsAtTop && !startsWriting && (known.html || known.markdown).length > LONG_NOTE;

  const pictures: PictureKeeper = {
    isAtHome: (address) => noteUploadFileName(address) !== null,
    keep: uploadImage,
    onUnreadable: onImageUnreadable,
  };

  const markLongNote = () =>
    element.classList.toggle(
      "is-long-note",
      new TextEncoder().encode(known.markdown).length >= LAID_OUT_IN_PARTS,
    );
  markLongNote();

  const editor = new Editor({
    element,
    extensions: createExtensions(onMenu),
    onBeforeCreate({ editor: { schema, options } }) {
      const { markdown, html } = known;
      if (!beginningFirst) note = openNoteDocument(schema, markdown, html, props().lastHtml);
      const shown =
        note ??
        openNoteDocument(schema, markdown.slice(0, BEGINNING.markdown), html.slice(0, BEGINNING.html));
      options.content = shown.doc.toJSON();
    },
    onUpdate({ editor }) {
      if (!note) return;
      known = note.write(editor.state.doc);
      props().onChange(known.markdown, known.html);
    },
    onBlur: () => props().onBlur(),
    editorProps: {
      attributes: {
        id: "cloud-note-rich-editor",
        class: "note-document cloud-note-page",
        role: "textbox",
        "aria-label": "笔记正文",
        "aria-multiline": "true",
        writingsuggestions: "false",
      },
      scrollMargin: clearOfToolbar(96, 32),
      scrollThreshold: clearOfToolbar(64, 0),
      createSelectionBetween: caretAfterTyping,
      clipboardTextSerializer: (slice, { state }) => copiedText(slice, state.selection.$from),
      transformPastedHTML: (html, view) => cleanPastedHtml(holdCopiedPictures(html, view, pictures)),
      clipboardTextParser: (text, _place, isPlain, { state }) =>
        // The type knows no undefined, with which the view reads the text by itself.
        (isPlain ? undefined : readPastedMarkdown(text, state)) as Slice,
      handlePaste(_view, { clipboardData }) {
        const image = clipboardData && pickPastedImage(clipboardData);
        // Word processors send a picture of the copied text along with it.
        if (!image || clipboardData.types.includes("text/rtf")) return false;
        void insertUploadedImage(image);
        return true;
      },
      handleKeyDown(view, { key, ctrlKey, metaKey, shiftKey }) {
        const leadsToEnd = (key === "End" && (ctrlKey || metaKey)) || (key === "ArrowDown" && metaKey);
        if (!leadsToEnd || shiftKey) return false;
        // By itself Chromium goes to the first cell of a table that stands last.
        writeAtEnd(view);
        return true;
      },
      handleDOMEvents: {
        drop(view, event) {
          const file = event.dataTransfer?.files[0];
          if (!file || view.dragging) return false;
          event.preventDefault();
          const point = view.posAtCoords({ left: event.clientX, top: event.clientY });
          if (point)
            view.dispatch(view.state.tr.setSelection(TextSelection.near(view.state.doc.resolve(point.pos))));
          void (file.type.startsWith("image/") ? insertUploadedImage : insertUploadedAttachment)(file);
          return true;
        },
        mousedown(view, event) {
          // Not at the click: with the caret a toolbar may come or go, and all text moves.
          isPressedBelow = isBelowText(view, event);
        },
        click(view, { target }) {
          if (!(target instanceof Element)) return;
          if (isPressedBelow && view.state.selection.empty) writeAtEnd(view);
          const noteId = Number(target.closest<HTMLElement>('[data-type="mention"]')?.dataset.id);
          const fileId = Number(
            target.closest<HTMLElement>("[data-note-attachment-id]")?.dataset.noteAttachmentId,
          );
          if (Number.isInteger(noteId) && noteId > 0) props().openMention?.(noteId);
          else if (Number.isInteger(fileId) && fileId > 0) props().openAttachment?.(fileId);
        },
      },
    },
  });
  if (startsWriting) writeAtEnd(editor.view);
  const stopReloading = reloadAuthorizedImages(element);
  // Not as an option: tables and images that are made read-only never get their handles.
  if (beginningFirst) editor.setEditable(false, false);
  const stopWaiting = beginningFirst ? afterPaintOrBeforeInput(showWholeNote) : undefined;

  /** Puts `known` into the editor, as no change. */
  function showWholeNote() {
    stopWaiting?.();
    const whole = openNoteDocument(editor.schema, known.markdown, known.html, props().lastHtml);
    if (!note) editor.setEditable(true, false);
    replaceDocument(editor, whole.doc, note && props().isInserted?.(known.markdown));
    note = whole;
  }

  function insert(type: string, attrs: object) {
    // The note may have been closed during the upload.
    if (editor.isDestroyed) return;
    if (!note) showWholeNote();
    // After the selection, never over it: the writer went on working while the file was on its way, perhaps in the title.
    const commands = hasTextFocus() ? editor.chain() : editor.chain().focus();
    commands.insertContentAt(editor.state.selection.to, { type, attrs }).run();
  }

  async function uploadImage(file: File) {
    const address = await props().uploadImage(file);
    if (address && editor.isDestroyed) onImageTooLate(file);
    return address;
  }

  async function insertUploadedImage(file: File) {
    const src = await uploadImage(file);
    if (src) insert("image", { src, alt: file.name });
  }

  async function insertUploadedAttachment(file: File) {
    const added = await props().uploadAttachment?.(file);
    if (added)
      insert("cloudAttachment", {
        id: String(added.id),
        name: added.original_name,
        mime: added.mime_type ?? "",
      });
  }

  return {
    editor,
    insertUploadedImage,
    insertUploadedAttachment,
    async createTodoFromParagraph() {
      const { from, to, empty, $from } = editor.state.selection;
      const chosen = empty ? $from.parent.textContent : editor.state.doc.textBetween(from, to, " ");
      const text = onOneLine(chosen);
      if (text) await makeTaskLine(editor, () => props().createLinkedTodo?.(text));
    },
    /** Shows a change made outside the editor, without reporting it. The host's echo of our own costs nothing. */
    follow(markdown: string, html: string) {
      if (editor.isDestroyed || (markdown === known.markdown && html === known.html)) return;
      known = { markdown, html };
      markLongNote();
      showWholeNote();
      if (html || !note) return;
      // Without it the next opening would have to go by how the signs stand.
      known = note.write(editor.state.doc);
      props().onFormatted?.(known.html);
    },
    destroy() {
      stopWaiting?.();
      stopReloading();
      editor.destroy();
    },
  };
}

export type EditorSession = ReturnType<typeof createEditorSession>;
