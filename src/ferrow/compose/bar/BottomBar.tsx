/*
 * Lays out the actions below the text of a mail: sending, attaching, templates, formatting,
 * discarding and, where AI is enabled, generating. The bar itself holds only whether the
 * formatting toolbar is shown; all else comes from the composer's state and goes back through its
 * methods. The editor is passed on to the parts that change the text. Sending and discarding are
 * blocked while the composer is busy, attaching only during a send.
 */
import type { Editor } from "@tiptap/react";
import { CornerDownLeft, Plus, Trash2, Type } from "lucide-react";
import { useRef, useState } from "react";
import { hasTextFocus } from "@/core/ui/viewport";
import { useIsAIEnabled, useSettings } from "../../core/data/settings";
import { Button, IconButton } from "../../core/kit/Button";
import { formatShortcutKeys } from "../../keys/key-names";
import { ComposerToolbar } from "../editor/ComposerToolbar";
import { isBusy } from "../state/composer-state";
import { useComposer, useComposerState } from "../state/context";
import { AttachedFiles } from "./AttachedFiles";
import { GenerateButton } from "./GenerateButton";
import { TemplatesMenu } from "./TemplatesMenu";

function AttachButton() {
  const { attachments } = useComposer();
  // The file input is hidden, and the visible button opens it by a click from code.
  const chooser = useRef<HTMLInputElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <Button
        ref={button}
        variant="ghost"
        size="xs"
        aria-label="Attach files"
        disabled={useComposerState((state) => state.isSending)}
        onClick={() => chooser.current?.click()}
      >
        <Plus />
        <span className="@max-xl:hidden">Attach</span>
      </Button>
      <input
        ref={chooser}
        type="file"
        hidden
        multiple
        accept="image/*,.pdf,.doc,.docx,.xls,.xlsx,.txt"
        onChange={({ target }) => {
          // Copied into an array before the value is reset below, as that empties the input's own
          // list of files. Cancelling the chooser leaves nothing to add.
          if (target.files?.length) attachments.add([...target.files]);
          // Else the same file could not be chosen again.
          target.value = "";
          // Some browsers leave the focus nowhere, where no keys would send.
          if (!hasTextFocus()) button.current?.focus();
        }}
      />
    </>
  );
}

function SaveStatus() {
  // A save that is running comes first, whatever has changed since. "Draft saved" needs both a
  // finished save and no change after it: "saved" with `isChanged` true gives an empty text. The
  // element itself stays, so that screen readers notice when its text changes.
  const text = useComposerState(({ saveStatus, isChanged }) => {
    if (saveStatus === "saving") return "Saving…";
    return saveStatus === "saved" && !isChanged ? "Draft saved" : "";
  });
  return (
    <span aria-live="polite" className="truncate text-faint text-xs max-md:hidden">
      {text}
    </span>
  );
}

export function BottomBar({ editor }: { editor: Editor }) {
  const { send, askToDiscard } = useComposer();
  const busy = useComposerState(isBusy);
  const isSending = useComposerState((state) => state.isSending);
  // Sending also waits until the settings have loaded; the other buttons do not.
  const settings = useSettings();
  const [showsToolbar, setShowsToolbar] = useState(false);
  return (
    <div className="flex shrink-0 flex-col gap-1 p-2 md:px-3">
      {showsToolbar && <ComposerToolbar editor={editor} disabled={busy} />}
      <div className="flex flex-wrap items-center gap-1.5 max-md:gap-1">
        <Button
          size="xs"
          aria-label="Send"
          isLoading={isSending}
          disabled={busy || settings.isLoading}
          onClick={send}
        >
          Send
          <span className="flex items-center font-normal text-xs @max-xl:hidden">
            {formatShortcutKeys(["mod"])}
            <CornerDownLeft className="ml-0.5 size-3" />
          </span>
        </Button>
        <AttachButton />
        <TemplatesMenu editor={editor} />
        <AttachedFiles />
        <IconButton
          label="Formatting options"
          aria-pressed={showsToolbar}
          onClick={() => setShowsToolbar(!showsToolbar)}
        >
          <Type />
        </IconButton>
        <div className="flex w-0 min-w-0 grow justify-end max-md:-ml-1">
          <SaveStatus />
        </div>
        <IconButton label="Discard draft" disabled={busy} onClick={askToDiscard}>
          <Trash2 />
        </IconButton>
        {useIsAIEnabled() && <GenerateButton editor={editor} />}
      </div>
    </div>
  );
}
