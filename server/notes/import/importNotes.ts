import type { FlomoImportResult } from "common/notes";
import type { Backend } from "../../core/backend";
import { createPace, type Pace } from "../../core/createPace";
import type { Stored } from "../../core/data";
import { createFiles } from "../../core/files";
import { defineKind } from "../../core/kinds";
import { NOTE_FILE } from "../image-routes";
import { createQuickNotes } from "../notes";
import type { Archive } from "./openArchive";
import type { ExportedFile, ExportedNote } from "./readExport";

/** Where a note came from. It outlasts edits: a text that was changed or a picture that was taken out stays so. */
interface ImportedNote extends Stored {
  key: string;
  note_id: number;
  /** The keys of the files that the note was given. */
  files: string[];
}
const IMPORTED_NOTE = defineKind<ImportedNote>("imported_note");

/** A note to add; with `earlier`, the files that one of an earlier import lacks. */
interface Step extends ExportedNote {
  earlier?: ImportedNote;
}

const SAMPLES = 3;

function countFiles(files: ExportedFile[]) {
  const images = files.filter(({ isImage }) => isImage).length;
  return { images, attachments: files.length - images };
}

/** Keeps the file and gives its line in a note's text. */
async function storeFile(backend: Backend, user: number, archive: Archive, file: ExportedFile) {
  const { path, name, ending, type, isImage } = file;
  const stored = await createFiles(backend).keep(user, archive.read(path), ending);
  backend.data.collection(NOTE_FILE).insert(user, { stored, name, type });
  return `${isImage ? "!" : ""}[${name.replace(/[[\]`]/g, " ")}](/uploads/${stored})`;
}

/**
 * Each note is written whole and right after its files, so an import that broke off can simply be repeated, and
 * leaves the files of one note behind at most.
 */
async function write(backend: Backend, user: number, archive: Archive, steps: Step[], pace: Pace) {
  const { data } = backend;
  const { create, change, find } = createQuickNotes(backend);
  const imported = data.collection(IMPORTED_NOTE);
  const lines = new Map<ExportedFile, string>();

  function take({ key, time, words, files, earlier }: Step) {
    const withFiles = (...texts: string[]) =>
      [...texts, ...files.map((file) => lines.get(file))].filter(Boolean).join("\n");
    const fileKeys = files.map((file) => file.key);
    if (earlier) {
      const note = find(user, earlier.note_id);
      change(user, note, { content: withFiles(note.content) });
      imported.update(user, earlier.id, { files: [...earlier.files, ...fileKeys] });
    } else {
      const note = create(user, { content: withFiles(...words), created_at: time });
      imported.insert(user, { key, note_id: note.id, files: fileKeys });
    }
  }

  // An export begins with its newest note, and of two from the same second the later id stands first.
  const left = [...steps];
  const nextMissingFile = () => left.at(-1)?.files.find((file) => !lines.has(file));
  while (left.length > 0) {
    const file = nextMissingFile();
    if (file) {
      lines.set(file, await storeFile(backend, user, archive, file));
      continue;
    }
    await pace.giveWay();
    data.transaction(() => {
      do take(left.pop() as Step);
      while (left.length > 0 && !nextMissingFile() && !pace.isDue());
    });
  }
}

/** The preview and the import are one analysis; only the import acts on it. */
export async function importNotes(
  backend: Backend,
  user: number,
  bytes: Buffer,
  { isPreview }: { isPreview: boolean },
): Promise<FlomoImportResult> {
  // Loaded on first use, with their libraries: most starts import nothing.
  const [{ openArchive }, { readExport }] = await Promise.all([
    import("./openArchive"),
    import("./readExport"),
  ]);
  const pace = createPace();
  const archive = await openArchive(bytes, pace);
  const { notes, files, total, invalid, skippedFiles } = await readExport(archive, pace);

  const records = backend.data.collection(IMPORTED_NOTE).list(user);
  const known = new Map(records.map((record) => [record.key, record]));
  const fresh = notes.filter(({ key }) => !known.has(key));
  const repairs = notes.flatMap((note): Step[] => {
    const earlier = known.get(note.key);
    const lacking = earlier ? note.files.filter(({ key }) => !earlier.files.includes(key)) : [];
    return lacking.length > 0 ? [{ ...note, files: lacking, earlier }] : [];
  });
  if (!isPreview) await write(backend, user, archive, [...fresh, ...repairs], pace);

  const added = isPreview ? [] : fresh;
  const addedFiles = countFiles([...new Set(added.flatMap((note) => note.files))]);
  return {
    total,
    ready: fresh.length,
    duplicates: total - invalid - fresh.length,
    invalid,
    ...countFiles(files),
    skippedFiles,
    repairedAttachments: repairs.flatMap((step) => step.files).length,
    repairedNotes: repairs.length,
    samples: (fresh.length > 0 ? fresh : notes)
      .slice(0, SAMPLES)
      .map((note) => ({ created_at: note.time, content: note.words.join("\n"), ...countFiles(note.files) })),
    imported: added.length,
    importedImages: addedFiles.images,
    importedAttachments: addedFiles.attachments,
  };
}
