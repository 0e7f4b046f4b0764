/*
 * Assembles the extensions of the mail editor for one host. The starter kit is the base, with its
 * ordered list and its automatic links switched off in favour of the versions listed after it. The
 * host supplies the placeholder, the rule for remote pictures and what Mod-Enter does.
 */
import { type Editor, Extension } from "@tiptap/core";
import { FileHandler } from "@tiptap/extension-file-handler";
import { Highlight } from "@tiptap/extension-highlight";
import { OrderedList, TaskItem, TaskList } from "@tiptap/extension-list";
import { Placeholder } from "@tiptap/extensions";
import { StarterKit } from "@tiptap/starter-kit";
import { composeOverSelection } from "@/core/composeOverSelection";
import { enterAfterWord } from "@/core/enterAfterWord";
import { pressWithoutMoving } from "@/core/pressWithoutMoving";
import { INLINE_IMAGE_TYPES } from "../files/file-texts";
import { addressesIn } from "./addressesIn";
import { TypedEmoji } from "./emoji";
import { PhraseCompletion } from "./PhraseCompletion";
import { insertImages, textPictures } from "./pictures";
import { TypedFormats } from "./TypedFormats";
import { TypedLinks } from "./TypedLinks";

/**
 * Both functions are taken off the object and called without it, so neither may rely on `this`,
 * and replacing them later has no effect. `placeholder` is read from the object each time.
 */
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
  // Stored marks are set twice because inserting text clears them: the first call keeps the blank
  // out of the link, the second whatever is typed after it. Bold and other marks stay.
  view.dispatch(state.tr.setStoredMarks(plain).insertText(" ").setStoredMarks(plain));
  return true;
}

/** False once the block is selected, so that the second press selects everything. */
function selectBlock({ state: { selection }, commands }: Editor) {
  // A selection across blocks grows to the outer edges of both. In an empty block the ends already
  // match, so the first press falls through.
  const [from, to] = [selection.$from.start(), selection.$to.end()];
  return (selection.from > from || selection.to < to) && commands.setTextSelection({ from, to });
}

/**
 * The priority lies above Tiptap's default of 100, so these bindings are tried before those of the
 * starter kit.
 */
const keys = ({ onModEnter }: EditorHost) =>
  Extension.create({
    name: "composerKeys",
    priority: 1100,
    addKeyboardShortcuts: () => ({
      Space: ({ editor }) => exitLinkOnSpace(editor),
      "Mod-a": ({ editor }) => selectBlock(editor),
      "Mod-Enter"() {
        // Returning true ends the handling of the key, which would otherwise insert a hard break.
        onModEnter();
        return true;
      },
    }),
    addProseMirrorPlugins: () => [enterAfterWord, composeOverSelection, pressWithoutMoving],
  });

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
      // The first address found must reach the end of the text: "example.com" passes, "example.com
      // now" does not, nor does a text without any address.
      shouldAutoLink: (text) => addressesIn(text)[0]?.to === text.length,
      isAllowedUri: (address, { defaultValidate }) =>
        defaultValidate(address) && !/^(?!https?:|mailto:|tel:)[a-z]+:(?!\d)/i.test(address),
    },
  }),
  // Its own way of pasting takes "J. Smith" for the tenth item of a list.
  OrderedList.extend({ addProseMirrorPlugins: () => [] }),
  TypedLinks,
  TypedFormats,
  textPictures(host.showsRemoteImages),
  TaskList,
  TaskItem.configure({ nested: true }),
  Highlight.configure({ multicolor: true }),
  FileHandler.configure({
    allowedMimeTypes: INLINE_IMAGE_TYPES,
    onDrop: insertImages,
    // With HTML on the clipboard the files are not inserted here, only when they come alone.
    onPaste: (editor, files, html) => html || insertImages(editor, files, editor.state.selection.anchor),
  }),
  Placeholder.configure({
    showOnlyWhenEditable: false,
    placeholder({ editor, node }) {
      // Asked before the empty editor, so a lone empty heading shows its level and not the host's
      // text.
      if (node.type.name === "heading") return `Heading ${node.attrs.level}`;
      return editor.isEmpty ? host.placeholder : "";
    },
  }),
  keys(host),
  PhraseCompletion,
  TypedEmoji,
];
