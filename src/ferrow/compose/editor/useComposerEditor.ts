import { DOMSerializer, type Node } from "@tiptap/pm/model";
import { useEditor } from "@tiptap/react";
import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { caretAfterTyping } from "@/core/caretAfterTyping";
import { useSettings } from "../../core/data/settings";
import { messages } from "../../locales";
import { takeEarlyText } from "../reply/early-text";
import { type Body, isBusy } from "../state/composer-state";
import { useComposer, useComposerState } from "../state/context";
import { composerExtensions } from "./extensions";
import { withTablesAsLines } from "./tables";

/** Written in a document of its own, where a picture is not fetched. */
function htmlOf(content: Node) {
  const inert = document.implementation.createHTMLDocument();
  DOMSerializer.fromSchema(content.type.schema).serializeFragment(
    content.content,
    { document: inert },
    inert.body,
  );
  return inert.body.innerHTML;
}

function bodyOf(content: Node): Body {
  const text = content.textBetween(0, content.content.size, "\n", ({ type }) =>
    type.name === "hardBreak" ? "\n" : "",
  );
  let isBlank = text.trim() === "";
  if (isBlank) content.descendants(({ type }) => (isBlank &&= type.name !== "image"));
  return { text, isBlank, html: () => htmlOf(content) };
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
    content: withTablesAsLines(composer.store.getState().body.html()),
    extensions: composerExtensions({
      placeholder,
      showsRemoteImages: () => showsRemoteImages.current,
      onModEnter: composer.send,
    }),
    editorProps: {
      createSelectionBetween: caretAfterTyping,
      transformPastedHTML: withTablesAsLines,
      attributes: {
        class: "composer-text",
        role: "textbox",
        "aria-multiline": "true",
        "aria-label": messages["pages.createEmail.body"](),
      },
    },
    onUpdate: ({ editor }) => composer.edit({ body: bodyOf(editor.state.doc) }),
  }));
  const editor = useEditor(options);

  useLayoutEffect(() => composer.store.setState({ body: bodyOf(editor.state.doc) }), [composer, editor]);
  useEffect(() => editor.setEditable(!isReadOnly, false), [editor, isReadOnly]);
  useEffect(() => {
    if (!autofocus) return;
    let again: ReturnType<typeof setTimeout> | undefined;
    takeEarlyText((text) => {
      if (editor.isDestroyed) return;
      editor.commands.focus("end");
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
