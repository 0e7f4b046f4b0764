/*
 * Shows notebook, tags, knowledge state and linked items between title and text. Changes go into
 * the draft in the store; tags at once, a notebook name mostly when its field is left. The
 * knowledge card appears only for a note that has a link, folded under a line that tells whether
 * it is in step.
 */
import { Notebook } from "lucide-react";
import { useId, useState } from "react";
import { useWhenGone } from "@/core/saving";
import { KnowledgeHandoffCard } from "../knowledge/KnowledgeHandoffCard";
import { CloudNoteLinkedItems } from "../links/CloudNoteLinkedItems";
import type { NoteLinks } from "../links/useNoteLinks";
import { CloudNoteTagChips } from "../organise/CloudNoteTagChips";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

function NotebookField() {
  const store = useCloudNotesStore();
  // Goes along with the late write below, so a name typed for this note is not put into one opened
  // since.
  const noteId = useCloudNotes((state) => state.currentNote?.id);
  const notebook = useCloudNotes((state) => state.draft.notebook);
  const notebooks = useCloudNotes((state) => state.notebookList);
  // Held back until the field is left: an autosave would make a notebook of every half-typed name.
  const [typed, setTyped] = useState<string>();
  const choices = useId();
  // `undefined` means that nothing was typed, and the draft is left alone. An empty string is
  // something typed: it clears the notebook.
  function takeTyped() {
    if (typed !== undefined) store.changeCloudDraft({ notebook: typed }, noteId);
  }
  // Covers a field that disappears before its blur handler has run; the typed name would otherwise
  // be lost with the local state.
  useWhenGone(takeTyped);
  return (
    <label className="flex h-11 shrink-0 items-center gap-1.5 text-muted">
      <Notebook size={14} />
      <input
        aria-label="所在笔记本"
        list={choices}
        className="h-full w-28 bg-transparent text-sm outline-none"
        value={typed ?? notebook}
        onChange={({ target: { value } }) => {
          setTyped(value);
          // A name that exists can be stored at once, as it makes no new notebook. With "工作" in
          // the list, typing "工作" changes the draft, while going on to "工作日" waits for the blur
          // unless that exists too.
          if (notebooks.some(({ name }) => name === value)) store.changeCloudDraft({ notebook: value });
        }}
        onBlur={() => {
          // The draft has to hold the name before the save is asked for. Clearing `typed` then
          // lets the field follow the draft again.
          takeTyped();
          setTyped(undefined);
          void store.requestCloudSave();
        }}
      />
      <datalist id={choices}>
        {notebooks.map(({ id, name }) => (
          <option key={id} value={name} />
        ))}
      </datalist>
    </label>
  );
}

/** What a phone shows between title and text, having no room for it elsewhere. */
export function PhoneDetails({ links }: { links: NoteLinks }) {
  const store = useCloudNotesStore();
  // Names the note that the tags were shown for, so a change is tied to it and not to whichever
  // note is open.
  const noteId = useCloudNotes((state) => state.currentNote?.id);
  const tags = useCloudNotes((state) => state.draft.tags);
  const options = useCloudNotes((state) => state.tagList);
  const link = useCloudNotes((state) => state.knowledgeLink);
  return (
    <div className="mb-3">
      <div className="flex items-start gap-2">
        <NotebookField />
        <CloudNoteTagChips
          tags={tags}
          options={options}
          change={(next) => store.changeCloudDraft({ tags: next }, noteId)}
        />
      </div>
      {link && (
        <details>
          <summary className="py-3 text-muted text-sm">
            {link.up_to_date ? "已同步到知识整理" : "知识整理有待同步的修改"}
          </summary>
          <KnowledgeHandoffCard link={link} />
        </details>
      )}
      <CloudNoteLinkedItems links={links} add={() => store.setState({ linkDialogOpen: true })} />
    </div>
  );
}
