import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import { GrowingTextArea } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

interface FirstTextProps {
  /** Whether the editor has to wait: it would end a word that is being composed, and goes on at the end of the text. */
  hold(isHeld: boolean): void;
  /** Tells the editor at its coming whether somebody is writing here. */
  isWriting: RefObject<boolean>;
}

/** Behind these the editor would not go on as here: it has no empty last line yet, and writes on in bold. */
const OPEN_END = /[\n*~`)]$/;

/** Takes the text of an empty note while the editor's code is on its way. */
export function FirstText({ hold, isWriting }: FirstTextProps) {
  const store = useCloudNotesStore();
  const noteId = useCloudNotes((state) => state.currentNote?.id ?? 0);
  const content = useCloudNotes((state) => state.draft.content);
  const [isEmpty] = useState(content === "");
  const field = useRef<HTMLTextAreaElement>(null);
  const isComposing = useRef(false);
  /** The text with a word that is being composed. Its letters are not stored: they would stay in the note. */
  const [composed, setComposed] = useState<string>();
  useLayoutEffect(
    () => () => {
      isWriting.current = field.current?.matches(":focus") ?? false;
    },
    [isWriting],
  );

  function take(text: string) {
    setComposed(undefined);
    store.changeCloudDraft({ content: text, content_html: "" }, noteId);
  }

  function followCaret() {
    const { current: area } = field;
    if (!area || isComposing.current) return;
    const isAtEnd = area.selectionStart === area.value.length && !OPEN_END.test(area.value);
    hold(!isAtEnd && area.matches(":focus"));
  }

  if (!isEmpty) return null;
  return (
    <GrowingTextArea
      ref={field}
      aria-label="笔记正文"
      placeholder="输入内容…"
      // The editor's toolbar will take this room.
      boxClassName="mt-[53px] md:mt-[41px]"
      className="note-document cloud-note-page bg-transparent leading-[1.9]! placeholder:text-faint"
      value={composed ?? content}
      onChange={({ target }) => {
        (isComposing.current ? setComposed : take)(target.value);
        followCaret();
      }}
      onCompositionStart={() => {
        isComposing.current = true;
        hold(true);
      }}
      onCompositionEnd={({ currentTarget }) => {
        isComposing.current = false;
        take(currentTarget.value);
        // Safari tells only now of the key that has ended the word, which the editor would take for its own.
        setTimeout(followCaret);
      }}
      onSelect={followCaret}
      onBlur={() => {
        // Another window may have the focus for a moment, in the middle of a word.
        hold(isComposing.current);
        void store.requestCloudSave(noteId);
      }}
    />
  );
}
