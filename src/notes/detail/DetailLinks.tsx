/*
 * Lists the open note's neighbours in three sections, each leaving itself out when it has no
 * notes. Outgoing links are read from the editor's text, so they follow typing before it is saved,
 * while incoming ones are read from the stored content of the loaded notes. The server's proposals
 * fill the last section, less what the other two show.
 */
import type { QuickNote } from "common/notes";
import { cutText } from "common/text";
import { wordsOf } from "common/typed-markup";
import { useMemo } from "react";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { linkedFrom, linkingTo } from "./note-links";

/** The notes around the open one: linked from its text, linking to it, and proposed by the server. */
export function DetailLinks({ noteId }: { noteId: number }) {
  const notes = useNotes((state) => state.notes);
  const text = useNotes((state) => state.editorText);
  const related = useNotes((state) => state.related);
  const linked = useMemo(() => linkedFrom(text, notes), [text, notes]);
  // Does not depend on the text, so typing does not search all notes again.
  const linking = useMemo(() => linkingTo(noteId, notes), [noteId, notes]);
  // With 3 and 1 linked, 1 linking and 1 and 5 related, only 5 is left for the last section. Note
  // 1 still stands in both of the first two, since each tells a different direction.
  const listed = new Set([...linked, ...linking].map(({ id }) => id));
  const others = related.filter(({ id }) => !listed.has(id));

  if (linked.length + linking.length + others.length === 0)
    return (
      <p className="py-4 text-muted text-sm">
        暂无链接或相关笔记。复制笔记链接并粘贴到另一篇笔记即可建立双向链接。
      </p>
    );
  return (
    <>
      <NoteLinkSection title="本文链接到" notes={linked} />
      <NoteLinkSection title="链接到本文" notes={linking} />
      <NoteLinkSection title="智能相关" notes={others} />
    </>
  );
}

function NoteLinkSection({ title, notes }: { title: string; notes: QuickNote[] }) {
  const store = useNotesStore();
  if (notes.length === 0) return null;
  return (
    <section aria-label={title} className="pt-3">
      <h3 className="text-faint text-xs tabular-nums">
        {title} · {notes.length}
      </h3>
      {notes.map((note) => (
        <button
          key={note.id}
          type="button"
          onClick={() => store.openNote(note)}
          className="-mx-2 flex w-[calc(100%+16px)] items-center rounded-md px-2 py-1.5 text-left text-sm transition-colors hover:bg-hover max-md:min-h-11"
        >
          <span className="wrap-anywhere line-clamp-2">
            {cutText(wordsOf(note.content), 160) || "空记录"}
          </span>
        </button>
      ))}
    </section>
  );
}
