/*
 * Links a quick note or a cloud note to the open task from a popover. The menu first asks for the
 * kind, then shows one of two thin wrappers, which give the shared NoteChoice their own way to
 * load, describe and link notes. NoteChoice narrows the notes by the search and, on a pick, links
 * the note and closes the menu. The wrappers also put a linked note into the task's side list, and
 * that list in turn keeps linked notes out of the choice.
 */
import type { CloudNoteOption } from "common/cloud-notes";
import type { QuickNote } from "common/notes";
import { ArrowLeft, ChevronRight, Cloud, type LucideIcon, NotebookPen } from "lucide-react";
import { type RefObject, useEffect, useRef, useState } from "react";
import { api, fresh } from "@/core/api";
import { useAttempt, useLoad } from "@/core/async";
import { formatDate } from "@/core/format/dates";
import { FailedState, IconButton, LAYERS, LoadingState, Popover, SearchInput, useToast } from "@/core/ui";
import { useOpenTask, useSideList } from "../panel/OpenTaskContext";
import { withFirst } from "../side-lists/side-lists";
import { candidatesFor, cloudNoteTitle, quickNoteLine } from "./note-texts";

interface LinkMenuProps {
  anchor: RefObject<HTMLElement | null>;
  onClose(): void;
}

type View = "root" | "quick" | "cloud";

/**
 * The view doubles as the React key and as the state that a press moves to.
 */
const KINDS: { view: View; name: string; hint: string; icon: LucideIcon }[] = [
  { view: "quick", name: "随手记", hint: "笔记中的独立随手记", icon: NotebookPen },
  { view: "cloud", name: "云笔记", hint: "搜索并选择一条云笔记", icon: Cloud },
];

/** Chooses a note to link with the task. */
export function LinkMenu({ anchor, onClose }: LinkMenuProps) {
  // A choice is mounted only while its view is shown, so going back drops the search text typed
  // there.
  const [view, setView] = useState<View>("root");
  const back = () => setView("root");
  return (
    <Popover
      anchor={anchor}
      align="end"
      priority={LAYERS.detailMenu.priority}
      label="关联内容"
      onClose={onClose}
      className="w-80 max-w-[calc(100vw-16px)] p-2"
    >
      {view === "root" && (
        <>
          <h2 className="px-2 pt-1 pb-2 font-medium text-muted text-sm">关联内容</h2>
          {KINDS.map(({ view: next, name, hint, icon: Icon }) => (
            <button
              key={next}
              type="button"
              onClick={() => setView(next)}
              className="flex w-full items-center gap-3 rounded-md px-2 py-2 text-left hover:bg-hover active:bg-pressed"
            >
              <Icon size={18} className="shrink-0 text-muted" />
              <span className="min-w-0 flex-1">
                <span className="block text-sm">{name}</span>
                <span className="block text-faint text-xs">{hint}</span>
              </span>
              <ChevronRight size={16} className="text-faint" />
            </button>
          ))}
        </>
      )}
      {view === "quick" && <QuickNoteChoice onBack={back} onClose={onClose} />}
      {view === "cloud" && <CloudNoteChoice onBack={back} onClose={onClose} />}
    </Popover>
  );
}

interface ChoiceProps {
  onBack(): void;
  onClose(): void;
}

/**
 * Gives no `find`, so a search covers just the content of the notes loaded at the start.
 */
function QuickNoteChoice(props: ChoiceProps) {
  const { lists, currentId } = useOpenTask().task;
  return (
    <NoteChoice<QuickNote>
      {...props}
      kind="随手记"
      searchLabel="搜索随手记内容"
      linked={useSideList("quickNotes")}
      load={() => api.notes.list()}
      textOf={(note) => note.content}
      titleOf={(note) => quickNoteLine(note, 48)}
      detailOf={(note) => `随手记 · ${formatDate(note.created_at, "yyyy-MM-dd")}`}
      link={async (note) => {
        // The server comes first. If it refuses, the error skips the change of the list and passes
        // on to NoteChoice, which reports it.
        await api.todos.addQuickNote(currentId(), note.id);
        lists.change("quickNotes", (notes) => withFirst(notes, note));
      }}
    />
  );
}

/**
 * Searches in two places: in the title and content of the options already loaded, and on the
 * server through `find`.
 */
function CloudNoteChoice(props: ChoiceProps) {
  const { lists, currentId } = useOpenTask().task;
  return (
    <NoteChoice<CloudNoteOption>
      {...props}
      kind="云笔记"
      searchLabel="搜索云笔记"
      linked={useSideList("cloudNotes")}
      load={() => api.cloudNotes.noteOptions()}
      find={(search) => fresh(() => api.cloudNotes.noteOptions(search))}
      textOf={(note) => `${note.title} ${note.content}`}
      titleOf={cloudNoteTitle}
      detailOf={(note) => note.content.trim()}
      link={async (note) => {
        // The note comes first here and the task last, the other way round from `addQuickNote`.
        await api.cloudNotes.addLink(note.id, "todo", currentId());
        lists.change("cloudNotes", (notes) => withFirst(notes, note));
      }}
    />
  );
}

interface NoteChoiceProps<Note> extends ChoiceProps {
  kind: string;
  searchLabel: string;
  /**
   * Compared by id alone, so the ids must be of the same kind as those of the notes being offered.
   */
  linked: { id: number }[];
  load(): Promise<Note[]>;
  /** For notes that are loaded without their whole text. */
  find?(search: string): Promise<Note[]>;
  textOf(note: Note): string;
  titleOf(note: Note): string;
  detailOf(note: Note): string;
  /**
   * Has to reject on failure, because a resolved promise closes the menu and reports success.
   */
  link(note: Note): Promise<void>;
}

function NoteChoice<Note extends { id: number }>(props: NoteChoiceProps<Note>) {
  const { kind, searchLabel, linked, load, find, textOf, titleOf, detailOf, link, onBack, onClose } = props;
  const all = useLoad(kind, load);
  const { data: notes, isLoading } = all;
  const [search, setSearch] = useState("");
  const wanted = search.trim();
  // Runs only for a search that is not blank. Without a `find` it gives an empty list, so the
  // candidates then come from the loaded notes alone.
  const found = useLoad(wanted, async () => find?.(wanted) ?? [], { enabled: wanted !== "", pauseMs: 150 });
  const toast = useToast();
  const attempt = useAttempt();
  const field = useRef<HTMLDivElement>(null);

  useEffect(() => {
    // Runs once after mounting. The ref holds the div around SearchInput, so the input itself has
    // to be looked up inside it.
    field.current?.querySelector("input")?.focus();
  }, []);

  const candidates = candidatesFor(notes ?? [], found.data ?? [], linked, search, textOf);
  // Chooses which load may report an error. With three local hits and a failed server search, the
  // three rows stand without an error. With no hits, the failure of the search is shown and its
  // retry repeats the search. A failed first load comes before both.
  const { error, reload } = candidates.length > 0 || all.error ? all : found;
  // Closing and the success message wait for the link, so after a failure the menu stays open with
  // its search text and another try is one press away.
  const pick = (note: Note) =>
    attempt(`关联${kind}失败`, async () => {
      await link(note);
      onClose();
      toast.success(`已关联${kind}`);
    });

  // The loading sign needs the notes to be absent, so a load that runs while some are there leaves
  // the rows in place. The text for an empty list appears only when the search is blank.
  return (
    <>
      <div className="flex items-center gap-1 pb-2">
        <IconButton label="返回关联类型" onClick={onBack}>
          <ArrowLeft size={16} />
        </IconButton>
        <h2 className="font-medium text-sm">选择{kind}</h2>
      </div>
      <div ref={field}>
        <SearchInput label={searchLabel} value={search} onChange={setSearch} />
      </div>
      <ul className="mt-1 max-h-72 overflow-y-auto">
        {isLoading && !notes && (
          <li className="detail-late">
            <LoadingState />
          </li>
        )}
        {error && (
          <li>
            <FailedState message={error} onRetry={reload} />
          </li>
        )}
        {!isLoading && !error && candidates.length === 0 && !wanted && (
          <li className="px-2 py-6 text-center text-faint text-sm">暂无可关联的{kind}</li>
        )}
        {candidates.map((note) => (
          <li key={note.id}>
            <button
              type="button"
              onClick={() => pick(note)}
              className="flex min-h-11 w-full flex-col justify-center rounded-md px-2 py-1 text-left hover:bg-hover active:bg-pressed"
            >
              <span className="w-full truncate text-sm">{titleOf(note)}</span>
              {detailOf(note) && <span className="w-full truncate text-faint text-xs">{detailOf(note)}</span>}
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}
