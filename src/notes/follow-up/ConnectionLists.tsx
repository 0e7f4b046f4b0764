/*
 * Shows what one note is connected with as a stack of titled sections: its sources, related notes,
 * follow-ups and suggestions. The lists come from the `followUps` object handed in and are not
 * copied here, so a link made from the search or from a suggestion shows up once that object
 * changes. The state kept here is whether the search for a new link is open. While the store's
 * `followUpBusy` is set, the buttons that add a link or open a suggested note are disabled.
 */
import type { QuickNote } from "common/notes";
import { ChevronRight, Plus } from "lucide-react";
import { type ReactNode, useState } from "react";
import { Button } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { LinkSearch } from "./LinkSearch";
import { NoteFollowUpList } from "./NoteFollowUpList";
import { noteTitle } from "./short-forms";
import type { FollowUps } from "./useFollowUps";

/** The notes that the open one is connected with, and those that it could be. */
export function ConnectionLists({ noteId, followUps }: { noteId: number; followUps: FollowUps }) {
  // Sources and suggestions disappear when empty, while the follow-up section stays and shows a
  // hint instead. That hint is held back on an error, because the list may then be only the empty
  // fallback and prove nothing about the note.
  const { sources, follow_ups, suggestions } = followUps.connections;
  return (
    <>
      {sources.length > 0 && (
        <NoteSection label="来源记录" heading="这条记录源自">
          <NoteFollowUpList notes={sources} />
        </NoteSection>
      )}
      <RelatedNotes noteId={noteId} followUps={followUps} />
      <NoteSection label="已有延伸记录" heading={`延伸记录 · ${follow_ups.length}`}>
        <NoteFollowUpList notes={follow_ups} />
        {follow_ups.length === 0 && !followUps.error && <Hint>新的思考会按时间保留在这里。</Hint>}
      </NoteSection>
      {suggestions.length > 0 && <Suggestions notes={suggestions} link={followUps.link} />}
    </>
  );
}

function RelatedNotes({ noteId, followUps }: { noteId: number; followUps: FollowUps }) {
  const { connections, error, link } = followUps;
  const { related } = connections;
  const isBusy = useNotes((state) => state.followUpBusy);
  // Closing unmounts `LinkSearch`, and its search words go with it, so a reopened search starts
  // with an empty field.
  const [isSearchOpen, setIsSearchOpen] = useState(false);
  return (
    <NoteSection
      label="关联记录"
      heading={`关联记录 · ${related.length}`}
      action={
        <Button
          kind="quiet"
          size="sm"
          icon={<Plus size={14} />}
          aria-expanded={isSearchOpen}
          disabled={isBusy || error !== ""}
          onClick={() => setIsSearchOpen(!isSearchOpen)}
        >
          添加关联
        </Button>
      }
    >
      {isSearchOpen && (
        <LinkSearch
          noteId={noteId}
          connections={connections}
          onChoose={async (note) => {
            // `link` gives false when the request failed or another one was still running. The
            // search then stays open with its words and results, so the user can choose again.
            if (await link(note)) setIsSearchOpen(false);
          }}
        />
      )}
      <NoteFollowUpList notes={related} />
      {related.length === 0 && !error && <Hint>还没有关联记录，可以添加已有的想法或资料。</Hint>}
    </NoteSection>
  );
}

/**
 * The title opens the note, the button beside it links it to the open one. A linked note leaves
 * `notes` through the patch in `link`, so a count of 3 becomes 2; at zero the parent drops the
 * whole section.
 */
function Suggestions({ notes, link }: { notes: QuickNote[]; link: FollowUps["link"] }) {
  const store = useNotesStore();
  const isBusy = useNotes((state) => state.followUpBusy);
  return (
    <details className="group mt-5 border-line border-t pt-3">
      <summary className="flex h-8 list-none items-center gap-1 rounded-md text-muted text-sm hover:text-ink max-md:h-11 [&::-webkit-details-marker]:hidden">
        <ChevronRight size={14} className="transition-transform group-open:rotate-90" />
        可能有关的记录 · {notes.length}
      </summary>
      {notes.map((note) => (
        <div key={note.id} className="flex items-center gap-1">
          <button
            type="button"
            disabled={isBusy}
            onClick={() => store.openNote(note)}
            className="-ml-2 h-8 min-w-0 flex-1 truncate rounded-md px-2 text-left text-sm hover:bg-hover max-md:h-11"
          >
            {noteTitle(note)}
          </button>
          <Button
            kind="quiet"
            size="sm"
            aria-label={`关联 ${noteTitle(note)}`}
            disabled={isBusy}
            onClick={() => link(note)}
          >
            关联
          </Button>
        </div>
      ))}
    </details>
  );
}

/**
 * `label` names the region for assistive technology and stays the same, while `heading` may carry
 * a count that changes with the list. `action` sits at the right end of the heading row.
 */
interface NoteSectionProps {
  label: string;
  heading: string;
  action?: ReactNode;
  children: ReactNode;
}

const NoteSection = ({ label, heading, action, children }: NoteSectionProps) => (
  <section aria-label={label} className="mt-5 border-line border-t pt-3">
    <div className="flex h-7 items-center justify-between max-md:h-11">
      <h3 className="font-medium text-base tabular-nums">{heading}</h3>
      {action}
    </div>
    {children}
  </section>
);

const Hint = ({ children }: { children: string }) => <p className="py-1 text-muted text-sm">{children}</p>;
