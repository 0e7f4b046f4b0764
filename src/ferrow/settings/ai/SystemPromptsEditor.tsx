/*
 * Edits the system prompts one at a time, with a tab for each prompt. The component holds just the
 * selected type; the texts, the edits and the saving live in `usePrompts`, so changing tabs loses
 * no typing. What the editor shows comes from `stateOf`, and typing, discarding and resetting go
 * back as edits for the selected type. Nothing reaches the server before a save, which sends the
 * selected prompt alone.
 */
import { PROMPT_TYPES, type PromptType } from "common/webmail";
import { FileText, type LucideIcon, Mail, MessageCircle, PenLine, RefreshCw, RotateCcw } from "lucide-react";
import { Tabs } from "radix-ui";
import { useState } from "react";
import { Button } from "../../core/kit/Button";
import { ChangedElsewhere } from "../../core/kit/ChangedElsewhere";
import { Skeleton } from "../../core/kit/display";
import { Failed } from "../../core/kit/states";
import { Description, SettingsSectionHeader } from "../settings-card";
import { EditorFooter } from "./EditorFooter";
import { usePrompts } from "./usePrompts";

/**
 * The `Record` type makes a new prompt type a compile error until it has an entry here. The order
 * of the tabs comes from `PROMPT_TYPES`, not from this object.
 */
const KINDS: Record<PromptType, [icon: LucideIcon, label: string, description: string]> = {
  Chat: [MessageCircle, "Chat", "Used by the chat sidebar agent. The agent has multiple tools available."],
  Compose: [PenLine, "Compose", "Used to compose emails that sound like you."],
  SummarizeThread: [
    FileText,
    "Summarize thread",
    "Takes the entire thread and its key information and summarizes it.",
  ],
  ReSummarizeThread: [
    RefreshCw,
    "Re-summarize thread",
    "Used when a thread’s messages change and a fresh summary is needed.",
  ],
  SummarizeMessage: [Mail, "Summarize message", "Takes a single message and summarizes it."],
};

/**
 * The marker is the word that `promptState` gives, and serves as both the dot's spoken name and
 * its tooltip. The colour hangs on the exact text "Unsaved", so that word must be changed in both
 * places.
 */
function PromptTab({ type, marker }: { type: PromptType; marker?: string }) {
  const [Icon, label] = KINDS[type];
  return (
    <Tabs.Trigger value={type} className="-outline-offset-2 flex-[1_0_auto]">
      <Icon className="size-3.5" />
      {label}
      {marker && (
        <span
          role="img"
          aria-label={marker}
          title={marker}
          className={`size-1.5 rounded-full ${marker === "Unsaved" ? "bg-amber-500" : "bg-accent"}`}
        />
      )}
    </Tabs.Trigger>
  );
}

/**
 * The widths double as keys and so must differ from each other.
 */
const Placeholders = () => (
  <div aria-busy className="h-75 space-y-3 p-4">
    {[92, 80, 86, 64, 74, 40].map((percent) => (
      <Skeleton key={percent} className="h-3" style={{ width: `${percent}%` }} />
    ))}
  </div>
);

export function SystemPromptsEditor() {
  const prompts = usePrompts();
  // `isSaving` is one flag for the whole editor: while one prompt is being saved, the buttons are
  // locked on the other tabs too, though their text can still be typed into.
  const { hasArrived, failure, retry, isSaving, stateOf, edit, discard, reset, save } = prompts;
  const [selected, setSelected] = useState<PromptType>("Chat");
  const [, label, description] = KINDS[selected];
  // Before the server has answered, this gives the built-in text as if it were the saved one. The
  // text area and the count therefore wait for `hasArrived`; without that, a customized prompt
  // would first show the wrong text.
  const { saved, text, isEdited, isBuiltIn } = stateOf(selected);

  // A single content panel follows the selection. The text area is keyed by prompt, so each gets a
  // new element and the browser's undo history does not run from one prompt into another. Arrived
  // prompts go before a failure, so a failed refetch leaves the text in place. Taking the other
  // device's text is the same as discarding, since without an edit the saved text shows. Resetting
  // a customized prompt makes an edit that still has to be saved.
  return (
    <>
      <SettingsSectionHeader
        title="System prompts"
        description="These are the instructions that the AI features follow. You can change them."
      />
      <Tabs.Root value={selected} onValueChange={(type) => setSelected(type as PromptType)}>
        <Tabs.List
          aria-label="Prompt"
          data-look="bar"
          className="kit-tabs mb-3 overflow-x-auto [scrollbar-width:none]"
        >
          {PROMPT_TYPES.map((type) => (
            <PromptTab key={type} type={type} marker={stateOf(type).marker} />
          ))}
        </Tabs.List>
        <Tabs.Content
          value={selected}
          tabIndex={-1}
          className="mail-settings-card focus-within:border-accent"
        >
          <div className="flex justify-between gap-4 border-line border-b px-4 py-2">
            <Description>{description}</Description>
            <Description className="shrink-0 tabular-nums">
              {(hasArrived ? text.length : 0).toLocaleString()} chars
            </Description>
          </div>
          {hasArrived ? (
            <textarea
              key={selected}
              aria-label={`${label} prompt`}
              spellCheck={false}
              value={text}
              onChange={({ target }) => edit(selected, target.value)}
              className="block h-96 min-h-75 w-full resize-y bg-page p-4 font-mono text-[12.5px] leading-5 outline-none max-md:text-[16px]"
            />
          ) : failure ? (
            <Failed onRetry={retry}>{failure.message}</Failed>
          ) : (
            <Placeholders />
          )}
        </Tabs.Content>
      </Tabs.Root>
      {prompts.isChangedElsewhere(selected) && (
        <ChangedElsewhere
          theirs={saved}
          onKeepOwn={() => prompts.keepOwn(selected)}
          onTakeTheirs={() => discard(selected)}
        />
      )}
      <EditorFooter
        isEdited={isEdited}
        isSaving={isSaving}
        saveText="Save prompt"
        onDiscard={() => discard(selected)}
        onSave={() => save(selected)}
      >
        <Button variant="outline" size="xs" disabled={isSaving || isBuiltIn} onClick={() => reset(selected)}>
          <RotateCcw />
          Reset to default
        </Button>
      </EditorFooter>
    </>
  );
}
