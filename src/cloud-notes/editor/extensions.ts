/*
 * Puts together what a note can contain and how the editor reacts to typing: an adapted starter
 * kit, tables, images, attachments, mentions and the slash menu. `createExtensions` takes one
 * callback, to which both suggestion menus report their entries, and null when they close. The
 * nodes defined here read the same attributes that they write, so a note survives the way to HTML
 * and back.
 */
import { type Editor, Extension, Mark, Node } from "@tiptap/core";
import { Highlight } from "@tiptap/extension-highlight";
import { Image } from "@tiptap/extension-image";
import { TaskItem, TaskList } from "@tiptap/extension-list";
import { Mention } from "@tiptap/extension-mention";
import { TableKit } from "@tiptap/extension-table";
import { TextAlign } from "@tiptap/extension-text-align";
import { TextStyleKit } from "@tiptap/extension-text-style";
import { Placeholder } from "@tiptap/extensions";
import { StarterKit } from "@tiptap/starter-kit";
import { Suggestion, type SuggestionProps } from "@tiptap/suggestion";
import { api } from "@/core/api";
import { caretAfterPicture } from "@/core/caretAfterPicture";
import { heldPictureSource } from "@/core/copied-pictures";
import { attachmentName } from "@/core/markdown/note-elements";
import { belowPastedTable } from "./belowPastedTable";
import { caretSurroundings } from "./caretSurroundings";
import { noteImageDisplayUrl, storedImageAddress } from "./image-addresses";
import { isAddress, withOwnAddresses } from "./links";
import { CLOUD_SLASH_ITEMS } from "./tools/actions";
import { noteTyping } from "./typing";
import { NoteTypography } from "./typography";
import { unselectedCells } from "./unselectedCells";

interface MenuEntry {
  id: string;
  label: string;
  hint?: string;
}

/**
 * Holds all that the drawing of a menu needs, so that side need not know which suggestion opened
 * it. `choose` hands the picked entry back to that suggestion.
 */
export interface EditorMenuState {
  label: string;
  items: MenuEntry[];
  choose(item: MenuEntry): void;
  /** Of the typed words that it belongs to: their lower left corner, and their height. */
  top: number;
  left: number;
  height: number;
}

type OnMenu = (state: EditorMenuState | null) => void;

/**
 * Start and update share one function, so every change of the typed words replaces the whole
 * state, with the new place and a fresh `choose`.
 */
function reportTo(onMenu: OnMenu, label: string) {
  const report = ({ items, command, clientRect }: SuggestionProps) => {
    // Without a rectangle all three numbers are 0. The lower edge is handed on as `top`, since the
    // menu hangs below the words.
    const { bottom = 0, left = 0, height = 0 } = clientRect?.() ?? {};
    onMenu({ label, items, choose: command, top: bottom, left, height });
  };
  return () => ({ onStart: report, onUpdate: report, onExit: () => onMenu(null) });
}

/**
 * An id that is not in the list does nothing.
 */
function runSlashItem(editor: Editor, id: string) {
  CLOUD_SLASH_ITEMS.find((item) => item.id === id)
    ?.run(editor.chain().focus())
    .run();
}

const cloudSlashCommands = Extension.create<{ onMenu: OnMenu }>({
  name: "cloudSlashCommands",
  // An empty function stands in until `configure` brings the real callback.
  addOptions: () => ({ onMenu() {} }),
  addProseMirrorPlugins() {
    return [
      Suggestion<MenuEntry, MenuEntry>({
        editor: this.editor,
        char: "/",
        startOfLine: true,
        // The slash has to be the very first thing in its block. One behind a picture or a line
        // break opens nothing, nor does one in a code block.
        allow: ({ state, range }) => {
          const { parent, parentOffset } = state.doc.resolve(range.from);
          return parentOffset === 0 && !parent.type.spec.code;
        },
        // The id is searched as well as the label and the hint, and an empty query keeps all
        // entries.
        items: ({ query }) =>
          CLOUD_SLASH_ITEMS.filter(({ label, hint, id }) =>
            `${label} ${hint} ${id}`.includes(query.toLowerCase()),
          ),
        command({ editor, range, props }) {
          // The typed slash and query go first, in a step of their own, so the command of the item
          // meets a block without them.
          editor.chain().focus().deleteRange(range).run();
          runSlashItem(editor, props.id);
        },
        render: reportTo(this.options.onMenu, "插入内容"),
      }),
    ];
  },
});

const noteMentionExtension = (onMenu: OnMenu) =>
  Mention.configure({
    HTMLAttributes: { class: "cloud-note-mention" },
    // Used where the note is turned into plain text, as in a copy.
    renderText: ({ node }) => `@${node.attrs.label || "笔记"}`,
    suggestion: {
      items: async ({ query }) => {
        // A failed request gives an empty list, so typing goes on without an error.
        const options = await api.cloudNotes.noteOptions(query).catch(() => []);
        // The id becomes a string, as a `MenuEntry` wants it.
        return options.map(({ id, title }) => ({ id: String(id), label: title || "无标题" }));
      },
      render: reportTo(onMenu, "提及笔记"),
    },
  });

/**
 * An attachment is an atom: the caret passes it in one step, and its label is drawn from `name`,
 * not typed.
 */
const cloudAttachment = Node.create({
  name: "cloudAttachment",
  group: "inline",
  inline: true,
  atom: true,
  // These names must match the data attributes written in `renderHTML`, or an attachment would
  // lose its id when the note is read again.
  addAttributes: () => ({
    id: { default: "", parseHTML: (chip) => chip.dataset.noteAttachmentId },
    name: { default: "附件", parseHTML: attachmentName },
    mime: { default: "", parseHTML: (chip) => chip.dataset.noteAttachmentMime },
  }),
  // A rule has priority 50 by default, so this one is tried before general rules for a `span`.
  parseHTML: () => [{ tag: "span[data-note-attachment-id]", priority: 60 }],
  renderHTML: ({ node: { attrs } }) => [
    "span",
    {
      "data-note-attachment-id": attrs.id,
      "data-note-attachment-name": attrs.name,
      "data-note-attachment-mime": attrs.mime,
      contenteditable: "false",
      class: "cloud-note-attachment",
    },
    `📎 ${attrs.name}`,
  ],
  renderText: ({ node }) => `📎 ${node.attrs.name}`,
});

/**
 * The document keeps the stored address of an image, and the address for display is made only when
 * it is drawn or written out. Reading HTML turns it back, so a pasted or loaded image ends in the
 * stored form again.
 */
const NoteImage = Image.extend({
  addAttributes() {
    return {
      ...this.parent?.(),
      // By itself "2024" would become a number.
      alt: { default: null, parseHTML: (image) => image.getAttribute("alt") },
      src: {
        default: null,
        parseHTML: (image) => storedImageAddress(image.getAttribute("src") ?? ""),
        renderHTML: ({ src }) => ({ src: noteImageDisplayUrl(src ?? "") }),
      },
    };
  },
  addNodeView() {
    const draw = this.parent?.();
    // Without a view from the base extension, the image falls back to its plain rendering.
    if (!draw) return null;
    return (props) => {
      const { HTMLAttributes, node } = props;
      // A held source replaces the address in this view alone, and the node keeps its own.
      const src = heldPictureSource(node.attrs.src) ?? HTMLAttributes.src;
      const view = draw({ ...props, HTMLAttributes: { ...HTMLAttributes, src } });
      // Bound, since it is called apart from its view below. When the new `update` gives false,
      // ProseMirror builds another view for the node.
      const update = view.update?.bind(view);
      // The resizable view takes its size only once: an undone resize needs a new one.
      view.update = (node, ...rest) =>
        node.attrs.width === props.node.attrs.width && !!update?.(node, ...rest);
      return view;
    };
  },
  addProseMirrorPlugins: () => [caretAfterPicture()],
}).configure({ inline: true, resize: { enabled: true, alwaysPreserveAspectRatio: true } });

/** In an attribute of its own: the usual class does not survive the cleaning of stored HTML. */
const fenceLanguage = Extension.create({
  name: "fenceLanguage",
  addGlobalAttributes: () => [
    {
      types: ["codeBlock"],
      attributes: {
        fenceInfo: {
          default: null,
          // A missing or empty language becomes null, and null writes no attribute.
          parseHTML: (block) => block.dataset.language || null,
          // The language of the block wins over the one that was read: with "ts" now and "js"
          // before, "ts" is written.
          renderHTML: ({ fenceInfo, language }) => ({ "data-language": language || fenceInfo }),
        },
      },
    },
  ],
});

/** `noteTyping` reads a note's signs. Those of the marks themselves are others: "a == b or c == d", "__init__". */
const withoutSigns = <Options, Storage>(mark: Mark<Options, Storage>) =>
  mark.extend({ addInputRules: () => [], addPasteRules: () => [] });

/**
 * The kit's own parts are passed through one by one, and a few are replaced by adapted ones.
 * Replacing them here keeps the options that the kit was configured with.
 */
const NoteStarterKit = StarterKit.extend({
  addExtensions() {
    // Called without a parent, this yields no parts instead of failing.
    const parts = this.parent?.() ?? [];
    return parts.map((part) => {
      // Its own way to paste would make "10. Smith" of "J. Smith", also in code.
      if (part instanceof Node && part.name === "orderedList")
        return part.extend({ addProseMirrorPlugins: () => [] });
      // Nodes and plain extensions leave here unchanged, so what follows deals with marks only.
      if (!(part instanceof Mark)) return part;
      // The link gets its treatment elsewhere, so it must return before the rules for the other
      // marks.
      if (part.name === "link") return withOwnAddresses(part);
      // Code stands inside links and emphasis, too.
      if (part.name === "code") return withoutSigns(part).extend({ excludes: "code" });
      // Marks that are not named here keep their own typing rules.
      return ["bold", "italic", "strike"].includes(part.name) ? withoutSigns(part) : part;
    });
  },
});

/**
 * Both menus get the same callback and so share one state: a report from one replaces what the
 * other showed. `Highlight` is not taken from the adapted kit, so its signs are removed here.
 */
export const createExtensions = (onMenu: OnMenu) => [
  NoteStarterKit.configure({
    heading: { levels: [1, 2, 3, 4] },
    link: { openOnClick: false, autolink: false, shouldAutoLink: isAddress },
    // It would change a note that was only clicked into.
    trailingNode: false,
  }),
  TaskList,
  TaskItem.configure({
    nested: true,
    a11y: { checkboxLabel: (node) => node.firstChild?.textContent || "待办事项" },
  }),
  TableKit.configure({ table: { resizable: true } }),
  TextStyleKit,
  TextAlign.configure({ types: ["heading", "paragraph"] }),
  withoutSigns(Highlight).configure({ multicolor: true }),
  noteTyping,
  belowPastedTable,
  unselectedCells,
  NoteTypography,
  Placeholder.configure({ placeholder: "输入内容，/ 插入内容，@ 引用笔记…" }),
  NoteImage,
  fenceLanguage,
  caretSurroundings,
  cloudAttachment,
  noteMentionExtension(onMenu),
  cloudSlashCommands.configure({ onMenu }),
];
