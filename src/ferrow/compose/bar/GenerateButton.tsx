/*
 * Has a text written by AI and offers it for acceptance above the button that asked for it. The
 * click passes the thread's messages to the composer, the answer arrives in its state as
 * `suggestion`, and that alone opens the popover. Accepting replaces the editor's content and then
 * dismisses the suggestion; rejecting only dismisses it. The editor is not touched before that.
 */
import type { Editor } from "@tiptap/react";
import { Check, Loader, Sparkles, X } from "lucide-react";
import { classes } from "@/core/ui/classes";
import { hasTextFocus } from "@/core/ui/viewport";
import { useOpenThread } from "../../core/data/thread";
import { Button } from "../../core/kit/Button";
import { Popover, PopoverAnchor, PopoverContent } from "../../core/kit/popover";
import { type ComposerState, isBusy } from "../state/composer-state";
import { useComposer, useComposerState } from "../state/context";

/** A text this short reads like an instruction. */
const INSTRUCTION_LENGTH = 60;
/**
 * The delay between two signs, as long as the text is short enough for `LONGEST_REVEAL_MS`.
 */
const SIGN_MS = 10;
const LONGEST_REVEAL_MS = 1500;

function Revealed({ text }: { text: string }) {
  // Splits by what a reader sees as one character, so an emoji or a letter with its accent is not
  // torn into two spans.
  const signs = [...new Intl.Segmenter().segment(text)];
  // Up to 150 signs appear 10 ms apart; longer texts go faster. With 300 signs the step is 1500 /
  // 300 = 5 ms, and the last one starts after 299 * 5 = 1495 ms.
  const step = Math.min(SIGN_MS, LONGEST_REVEAL_MS / signs.length);
  return signs.map(({ segment, index }, place) => (
    <span key={index} className="composer-revealed" style={{ animationDelay: `${place * step}ms` }}>
      {segment}
    </span>
  ));
}

/**
 * One paragraph for each line: "a", a blank line and "b" give three, the middle one without
 * content, because the editor's schema allows no empty text nodes. Trimming only tests for blank
 * lines; others keep their spaces.
 */
const asParagraphs = (text: string) =>
  text
    .split(/\r?\n/)
    .map((line) => ({ type: "paragraph", content: line.trim() ? [{ type: "text", text: line }] : [] }));

interface AiSuggestionCardProps {
  editor: Editor;
  suggestion: NonNullable<ComposerState["suggestion"]>;
}

function AiSuggestionCard({ editor, suggestion: { text, note } }: AiSuggestionCardProps) {
  const { ai } = useComposer();
  function accept() {
    editor
      .chain()
      .setContent({ type: "doc", content: asParagraphs(text) })
      .focus("end")
      .run();
    ai.dismiss();
  }
  return (
    <PopoverContent
      side="top"
      align="end"
      sideOffset={8}
      aria-label="AI suggestion"
      className="w-100 p-0 starting:translate-y-2"
      onInteractOutside={(event) => event.preventDefault()}
      // On a button, the next blank of somebody who writes would press it.
      onOpenAutoFocus={(event) => {
        event.preventDefault();
        // Focuses the card as a whole, and only if nobody is typing in a field.
        if (!hasTextFocus()) (event.target as HTMLElement).focus();
      }}
      onCloseAutoFocus={() => hasTextFocus() || editor.isDestroyed || editor.view.focus()}
    >
      <p className="wrap-anywhere max-h-60 min-h-37.5 overflow-y-auto whitespace-pre-wrap p-4">
        <Revealed text={text} />
      </p>
      <div className="flex items-center justify-end gap-2 border-line border-t p-2">
        {note && <p className="mr-auto pl-2 text-faint text-xs">{note}</p>}
        <Button variant="outline" size="xs" onClick={ai.dismiss}>
          <X />
          Reject
        </Button>
        <Button size="xs" onClick={accept}>
          <Check />
          Accept
        </Button>
      </div>
    </PopoverContent>
  );
}

export function GenerateButton({ editor }: { editor: Editor }) {
  const { ai } = useComposer();
  const thread = useOpenThread().data;
  // The popover has no open state of its own: a request to close it, as by Escape, dismisses the
  // suggestion.
  const suggestion = useComposerState((state) => state.suggestion);
  const isWriting = useComposerState((state) => state.isWritingBody);
  // Disables the button: while the composer is busy, while a subject is being written, or when
  // there is no text to work from.
  const isIdle = useComposerState(
    (state) => isBusy(state) || state.isWritingSubject || state.body.text === "",
  );
  // Texts of 1 to 59 characters give the button a violet border; from 60 on, or with none, it is
  // transparent.
  const invites = useComposerState(({ body: { text } }) => text !== "" && text.length < INSTRUCTION_LENGTH);
  return (
    <Popover open={suggestion !== undefined} onOpenChange={ai.dismiss}>
      <PopoverAnchor asChild>
        <Button
          variant="ghost"
          size="xs"
          className={classes("border", invites ? "border-violet" : "border-transparent")}
          disabled={isIdle}
          onClick={() => ai.writeBody(thread?.messages ?? [])}
        >
          {isWriting ? <Loader className="animate-spin" /> : <Sparkles className="text-violet" />}
          <span className="@max-xl:sr-only">Generate</span>
        </Button>
      </PopoverAnchor>
      {suggestion !== undefined && <AiSuggestionCard editor={editor} suggestion={suggestion} />}
    </Popover>
  );
}
