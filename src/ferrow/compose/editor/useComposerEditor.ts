import { Fragment, type Node, type ResolvedPos, Slice } from "@tiptap/pm/model";
import { useEditor } from "@tiptap/react";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { caretAfterTyping } from "@/core/caretAfterTyping";
import { isHeldPicture } from "@/core/copied-pictures";
import { useSettings } from "../../core/data/settings";
import { messages } from "../../locales";
import { takeEarlyText } from "../early-text";
import { type Body, isBusy } from "../state/composer-state";
import { useComposer, useComposerState } from "../state/context";
import { composerExtensions } from "./extensions";
import { readMailHtml, writeMailHtml } from "./mail-html";
import { takeCopiedPictures } from "./pictures";
import { KEPT_RULES, TypedFormats } from "./TypedFormats";

/** Each line of a plain text is a paragraph, the blank ones too. */
function parsePastedText(text: string, place: ResolvedPos) {
  const { schema } = place.doc.type;
  const lines = text.split(/\r\n?|\n/).map((line) => {
    const content = line ? schema.text(line, place.marks()) : undefined;
    return schema.node("paragraph", undefined, content);
  });
  return new Slice(Fragment.from(lines), 1, 1);
}

function bodyOf(content: Node): Body {
  const text = content.textBetween(0, content.content.size, "\n", ({ type }) =>
    type.name === "hardBreak" ? "\n" : "",
  );
  const pictures: string[] = [];
  content.descendants(({ type, attrs }) => void (type.name === "image" && pictures.push(attrs.src)));
  return {
    text,
    isBlank: text.trim() === "" && pictures.length === 0,
    awaitsPictures: pictures.some(isHeldPicture),
    html: () => writeMailHtml(content),
  };
}

interface EditorOptions {
  placeholder: string;
  autofocus: boolean;
}

/** The editor of the body. Every change of its content is an edit of the message. */
export function useComposerEditor({ placeholder, autofocus }: EditorOptions) {
  const composer = useComposer();
  const isReadOnly = useComposerState(isBusy);
  const showsRemoteImages = useRef(false);
  showsRemoteImages.current = useSettings().data?.settings.externalImages ?? false;

  const [options] = useState<Parameters<typeof useEditor>[0]>(() => ({
    content: readMailHtml(composer.store.getState().body.html()),
    enableInputRules: [TypedFormats, ...KEPT_RULES],
    enablePasteRules: [TypedFormats],
    extensions: composerExtensions({
      placeholder,
      showsRemoteImages: () => showsRemoteImages.current,
      onModEnter: composer.send,
    }),
    editorProps: {
      createSelectionBetween: caretAfterTyping,
      clipboardTextParser: parsePastedText,
      transformPastedHTML: (html, view) => takeCopiedPictures(readMailHtml(html, true), view),
      attributes: {
        class: "composer-text",
        role: "textbox",
        "aria-multiline": "true",
        "aria-label": messages["pages.createEmail.body"](),
      },
    },
    onUpdate({ editor, transaction }) {
      // The editor adds a last line by itself.
      if (transaction.docChanged) composer.edit({ body: bodyOf(editor.state.doc) });
    },
  }));
  const editor = useEditor(options);

  useLayoutEffect(() => {
    // What nobody touches stays as it was written, also where this editor could not have written it.
    const { html } = composer.store.getState().body;
    composer.store.setState({ body: { ...bodyOf(editor.state.doc), html } });
  }, [composer, editor]);
  useEffect(() => editor.setEditable(!isReadOnly, false), [editor, isReadOnly]);
  useEffect(() => {
    if (!autofocus) return;
    let again: ReturnType<typeof setTimeout> | undefined;
    takeEarlyText((text) => {
      if (editor.isDestroyed) return;
      // In a change of its own: in Safari and on Android the focus comes at once, and may change the text in between.
      editor.commands.setTextSelection(editor.state.doc.content.size);
      editor.commands.focus();
      // That waits for a frame, in which the next letter could fall.
      editor.view.focus();
      if (text) editor.commands.insertContent({ type: "text", text });
      // A menu that opened the reply takes the focus back to its button as it closes.
      again = setTimeout(() => {
        if (!editor.isDestroyed && !document.activeElement?.closest("[data-composer]"))
          editor.commands.focus("end");
      }, 100);
    });
    return () => clearTimeout(again);
  }, [editor, autofocus]);

  return editor;
}
