import { type Editor, Extension } from "@tiptap/core";
import { FileHandler } from "@tiptap/extension-file-handler";
import { Highlight } from "@tiptap/extension-highlight";
import { Image } from "@tiptap/extension-image";
import { OrderedList, TaskItem, TaskList } from "@tiptap/extension-list";
import { Placeholder } from "@tiptap/extensions";
import { StarterKit } from "@tiptap/starter-kit";
import { newId } from "common/new-id";
import { toast } from "sonner";
import { readAsDataUrl } from "@/core/format/readAsDataUrl";
import { fileAddress, isFileAddress, sendFile } from "../../core/rpc/files";
import { INLINE_IMAGE_TYPES } from "../files/file-texts";
import { addressesIn } from "./addressesIn";
import { TypedEmoji } from "./emoji";
import { PhraseCompletion } from "./PhraseCompletion";
import { TypedFormats } from "./TypedFormats";
import { TypedLinks } from "./TypedLinks";

export interface EditorHost {
  placeholder: string;
  showsRemoteImages(): boolean;
  onModEnter(): void;
}

function exitLinkOnSpace({ state, view }: Editor) {
  const { link } = state.schema.marks;
  const marks = state.selection.$from.marks();
  if (!state.selection.empty || !link?.isInSet(marks)) return false;
  const plain = link.removeFromSet(marks);
  view.dispatch(state.tr.setStoredMarks(plain).insertText(" ").setStoredMarks(plain));
  return true;
}

/** False once the block is selected, so that the second press selects everything. */
function selectBlock({ state: { selection }, commands }: Editor) {
  const [from, to] = [selection.$from.start(), selection.$to.end()];
  return (selection.from > from || selection.to < to) && commands.setTextSelection({ from, to });
}

const keys = ({ onModEnter }: EditorHost) =>
  Extension.create({
    name: "composerKeys",
    priority: 1100,
    addKeyboardShortcuts: () => ({
      Space: ({ editor }) => exitLinkOnSpace(editor),
      "Mod-a": ({ editor }) => selectBlock(editor),
      "Mod-Enter"() {
        onModEnter();
        return true;
      },
    }),
  });

const isOwnPicture = (address: string | null) => /^data:/.test(address ?? "") || isFileAddress(address ?? "");

/** A draft may quote a stranger's mail: its remote pictures stay in the text, and are fetched only where allowed. */
const images = ({ showsRemoteImages }: EditorHost) =>
  Image.extend({
    addNodeView:
      () =>
      ({ node: { attrs } }) => {
        const dom = document.createElement("img");
        dom.alt = attrs.alt || "Image";
        for (const name of ["title", "width", "height"]) if (attrs[name]) dom.setAttribute(name, attrs[name]);
        if (isOwnPicture(attrs.src) || showsRemoteImages()) dom.src = attrs.src;
        return { dom };
      },
  }).configure({ allowBase64: true });

/** Until now its bytes stood in the text, and went along with every save. */
async function uploadPicture(editor: Editor, file: File, source: string) {
  const path = `uploads/${newId()}.${file.type.replace("image/", "")}`;
  await sendFile(`${path}?size=${file.size}`, file);
  if (editor.isDestroyed) return;
  const { tr, doc } = editor.state;
  doc.descendants(({ type, attrs }, place) => {
    if (type.name === "image" && attrs.src === source)
      tr.setNodeMarkup(place, undefined, { ...attrs, src: fileAddress(path) });
  });
  if (tr.docChanged) editor.view.dispatch(tr.setMeta("addToHistory", false));
}

async function insertImages(editor: Editor, files: File[], position: number) {
  const sources = await Promise.all(files.map(readAsDataUrl)).catch(
    () => void toast.error("Failed to load image"),
  );
  if (!sources || editor.isDestroyed) return;
  const pictures = sources.map((src) => ({ type: "image", attrs: { src } }));
  editor.chain().insertContentAt(Math.min(position, editor.state.doc.content.size), pictures).focus().run();
  for (const [index, file] of files.entries())
    uploadPicture(editor, file, sources[index] ?? "").catch((error) => {
      // It stays in the text, and goes as it always did.
      console.warn("Failed to upload", file.name, error);
    });
}

export const composerExtensions = (host: EditorHost) => [
  StarterKit.configure({
    heading: { levels: [1, 2, 3] },
    code: { HTMLAttributes: { spellcheck: "false" } },
    gapcursor: false,
    dropcursor: { color: "#DBEAFE", width: 4 },
    orderedList: false,
    link: {
      openOnClick: false,
      autolink: false,
      shouldAutoLink: (text) => addressesIn(text)[0]?.to === text.length,
      isAllowedUri: (address, { defaultValidate }) =>
        defaultValidate(address) && !/^(?!https?:|mailto:|tel:)[a-z]+:(?!\d)/i.test(address),
    },
  }),
  // Its own way of pasting takes "J. Smith" for the tenth item of a list.
  OrderedList.extend({ addProseMirrorPlugins: () => [] }),
  TypedLinks,
  TypedFormats,
  images(host),
  TaskList,
  TaskItem.configure({ nested: true }),
  Highlight.configure({ multicolor: true }),
  FileHandler.configure({
    allowedMimeTypes: INLINE_IMAGE_TYPES,
    onDrop: insertImages,
    onPaste: (editor, files, html) => html || insertImages(editor, files, editor.state.selection.anchor),
  }),
  Placeholder.configure({
    showOnlyWhenEditable: false,
    placeholder({ editor, node }) {
      if (node.type.name === "heading") return `Heading ${node.attrs.level}`;
      return editor.isEmpty ? host.placeholder : "";
    },
  }),
  keys(host),
  PhraseCompletion,
  TypedEmoji,
];
