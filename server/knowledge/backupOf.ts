import type { Backend } from "../core/backend";
import { createFiles } from "../core/files";
import { NOTE_FILE } from "../notes";
import { createBases } from "./bases";
import { createCards } from "./cards";
import { createDirectories } from "./directories";
import { createEvidence } from "./evidence";
import { createPreparationJobs } from "./jobs";
import { createOriginals } from "./originals";
import { createPages } from "./pages";
import type { StoredBase } from "./records";
import { createSources } from "./sources";

function recordsOf(backend: Backend, user: number, base: StoredBase) {
  const { show: showPage, versions } = createPages(backend);
  const { sources, texts, show: showSource } = createSources(backend);
  const pages = createBases(backend).pagesOf(user, base.id);
  const cards = createCards(backend)
    .cards.list(user)
    .filter(({ target_base_id }) => target_base_id === base.id);
  const citations = pages.flatMap((page) =>
    page.citations.map((citation) => ({ page_id: page.id, ...citation })),
  );
  const ids = new Set([
    ...citations.map(({ source_id }) => source_id),
    ...cards.flatMap(({ id, source_ids }) => [id, ...source_ids]),
  ]);
  const cited = sources.list(user).filter(({ id, base_id }) => ids.has(id) || base_id === base.id);
  const withRevision = <T extends { sequence: number }>({ sequence, ...text }: T) => ({
    ...text,
    revision: sequence,
  });
  const records = {
    exported_at: backend.clock.now().toISOString(),
    base,
    directories: createDirectories(backend).list(user, base.id),
    pages: pages.map((page) => ({
      ...showPage(user, page),
      versions: versions.page(user, page.id).map(withRevision),
    })),
    sources: cited.map((source) => ({
      ...showSource(user, source),
      versions: texts.page(user, source.id).map(withRevision),
    })),
    citations,
    maintenance: createEvidence(backend).remindersOf(
      user,
      pages.filter(({ deleted_at }) => !deleted_at),
    ),
    cards,
    jobs: createPreparationJobs(backend)
      .jobs.list(user)
      .filter((job) => (job.candidate_id ? [job.candidate_id] : job.source_ids).some((id) => ids.has(id))),
  };
  return { records, cited };
}

/** One JSON file with all that a base shows. Its `files` are the sources' originals and the pages' pictures. */
export async function backupOf(backend: Backend, user: number, base: StoredBase) {
  const { records, cited } = recordsOf(backend, user, base);
  const text = JSON.stringify(records);
  const shown = new Set(text.match(/(?<=\/uploads\/)[\w.]+/g));
  const pictures = backend.data
    .collection(NOTE_FILE)
    .list(user)
    .filter(({ stored }) => shown.has(stored));

  // Joined as bytes: all the files together may be longer than a text can be.
  const pieces = [Buffer.from(`${text.slice(0, -1)},"files":[`)];
  function add(file: object, bytes: Buffer | undefined) {
    const entry = JSON.stringify({ ...file, base64: bytes?.toString("base64") ?? null });
    pieces.push(Buffer.from(pieces.length > 1 ? `,${entry}` : entry));
  }
  const { bytesOf } = createOriginals(backend);
  const { read } = createFiles(backend);
  for (const source of cited)
    add({ source_id: source.id, name: source.original_name }, await bytesOf(user, source));
  for (const { stored, name } of pictures) add({ url: `/uploads/${stored}`, name }, await read(stored));
  return Buffer.concat([...pieces, Buffer.from("]}")]);
}
