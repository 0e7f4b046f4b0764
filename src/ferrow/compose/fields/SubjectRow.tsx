/*
 * Edits the subject and, where AI is enabled, offers a button to have it written. The store holds
 * the value: each change goes there at once, and shortcodes are replaced in a second, asynchronous
 * step that updates the input and then the store.
 */
import { Loader, Sparkles } from "lucide-react";
import { useId, useRef, useState } from "react";
import { useIsAIEnabled } from "../../core/data/settings";
import { IconButton } from "../../core/kit/Button";
import { shortcodeReplacer } from "../editor/emoji";
import { isBusy } from "../state/composer-state";
import { useComposer, useComposerState } from "../state/context";

function WriteSubjectButton({ tabIndex }: { tabIndex?: number }) {
  const { ai } = useComposer();
  const isWriting = useComposerState((state) => state.isWritingSubject);
  // Without any body text there is nothing to derive a subject from.
  const isIdle = useComposerState((state) => isBusy(state) || state.body.text === "");
  return (
    <IconButton
      label="Generate subject"
      tabIndex={tabIndex}
      className="self-center"
      disabled={isIdle || isWriting}
      onClick={ai.writeSubject}
    >
      {isWriting ? <Loader className="animate-spin" /> : <Sparkles />}
    </IconButton>
  );
}

export function SubjectRow() {
  const { edit } = useComposer();
  const subject = useComposerState((state) => state.subject);
  const id = useId();
  const [isFocused, setFocused] = useState(false);

  // A value from outside would end the word of an input method.
  const isComposed = useRef(false);

  async function change(input: HTMLInputElement, event: Event) {
    // Must come before the await: React would set the controlled input back to the old value if
    // the store had not changed by the end of the event.
    edit({ subject: input.value });
    isComposed.current = (event as InputEvent).isComposing;
    const replace = await shortcodeReplacer(input.value);
    // More may have been typed during the await, so the value is read anew, and the ref tells of a
    // composition begun since.
    if (!replace || isComposed.current || replace(input.value) === input.value) return;
    // Replaces the part before the caret alone to learn its new length. If ":smile:" there becomes
    // an emoji of two code units, the caret goes from 7 to 2.
    const caret = replace(input.value.slice(0, input.selectionEnd ?? undefined)).length;
    input.value = replace(input.value);
    input.setSelectionRange(caret, caret);
    // The input already shows this value, so the render that follows leaves the caret alone.
    edit({ subject: input.value });
  }

  return (
    <div className="composer-row">
      <label htmlFor={id} className="composer-row-label">
        Subject:
      </label>
      <input
        id={id}
        value={subject}
        placeholder="Re: Design review feedback"
        autoComplete="off"
        className="min-w-0 flex-1 self-stretch bg-transparent outline-none"
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        onChange={({ target, nativeEvent }) => change(target, nativeEvent)}
      />
      {/* From the subject, Tab leads to the text: a blank on this button would overwrite the subject. */}
      {useIsAIEnabled() && <WriteSubjectButton tabIndex={isFocused ? -1 : undefined} />}
    </div>
  );
}
