/*
 * Stores sources, with a row for each one and its texts and draft in separate bulky collections.
 * Every text is appended under the source's id at the sequence equal to the row's revision, so a
 * row update that raises the revision and the append must go together in one transaction. Anything
 * that leaves the text alone is written quietly to keep the two in step. Each text also names the
 * revision that holds its collected original, which lets corrections pile up while the original
 * stays readable.
 */
import {
  KNOWLEDGE_LIMITS,
  type KnowledgeSource,
  type KnowledgeSourceBeginning,
  type KnowledgeSourceRow,
  type SourceSnapshot,
} from "common/knowledge";
import { cutText } from "common/text";
import type { Backend } from "../core/backend";
import { expectRevision, notFound, Refusal } from "../core/http";
import { titleFrom } from "./organizing/splitting";
import { QUIETLY, SOURCE, SOURCE_DRAFT, SOURCE_TEXT, type SourceText, type StoredSource } from "./records";

export interface Material {
  title: string;
  content: string;
  source_url?: string;
  /** The id of the collector's own record. The same one again revises the source that it gave. */
  collection_item_id?: number;
}

type Details = Partial<Omit<StoredSource, "id" | "revision">>;

/** More than a screen shows. */
const BEGINNING_LENGTH = 4000;

/**
 * Spread into the writes that bring in a text, so that an error left by an earlier parse is
 * cleared.
 */
const READY = { parse_status: "ready", parse_error: "" } as const;

/**
 * Leaves out the two fields that only the stored form has, so the result can go to a client.
 */
export const sourceRow = ({ file: _file, base_id: _base, ...row }: StoredSource): KnowledgeSourceRow => row;

/**
 * Characters that file names cannot hold, and control characters, become spaces: `a/b?c` gives `a
 * b c.txt`.
 */
const fileNameOf = (title: string) => `${cutText(title.replace(/[\\/:*?"<>|\p{Cc}]/gu, " "), 80).trim()}.txt`;

/** What can be painted before a long source has come as a whole. A short one comes at once. */
export function beginningOf(source: KnowledgeSource): KnowledgeSource | KnowledgeSourceBeginning {
  const { content, original_content, draft_content, draft_title: _title, ...row } = source;
  // The longest of the three texts decides. At 19,999 characters the source is returned whole; at
  // 20,000 each text is cut to at most 4,000.
  if (Math.max(content.length, original_content.length, draft_content.length) < 5 * BEGINNING_LENGTH)
    return source;
  const cut = (text: string) => cutText(text, BEGINNING_LENGTH);
  const beginning = {
    content: cut(content),
    original_content: cut(original_content),
    draft_content: cut(draft_content),
  };
  return { ...row, beginning };
}

export function createSources({ data, clock }: Backend) {
  const sources = data.collection(SOURCE);
  const texts = data.bulky(SOURCE_TEXT);
  const drafts = data.bulky(SOURCE_DRAFT);

  function find(user: number, id: number) {
    // A trashed source is found as well; `findLive` is for changes that must not touch one.
    const source = sources.get(user, id);
    if (!source) throw notFound("资料不存在");
    return source;
  }

  function findLive(user: number, id: number) {
    const source = find(user, id);
    if (source.deleted_at) throw new Refusal(409, "来源已在回收站，请先恢复");
    return source;
  }

  function textOf(user: number, source: StoredSource, revision = source.revision) {
    // Both bounds are exclusive: for revision 3, after 2 and before 4 leaves only sequence 3.
    const [text] = texts.page(user, source.id, { after: revision - 1, before: revision + 1 });
    if (!text) throw notFound("来源的这个版本不存在");
    return text;
  }

  function originalOf(user: number, source: StoredSource, text = textOf(user, source)) {
    const { original_revision, sequence } = text;
    // An upload has 0 here, as its original is the file and not a text.
    if (!original_revision) return "";
    // A text collected at revision 1 and corrected at 2 has sequence 2 and original 1, so the
    // first text is read. When the two are equal, the text in hand is the original.
    return (original_revision === sequence ? text : textOf(user, source, original_revision)).content;
  }

  function keepText(
    user: number,
    source: StoredSource,
    text: Pick<SourceText, "content" | "original_revision">,
  ) {
    // The title is copied from the row, so the row has to be written first.
    texts.append(user, source.id, { ...text, title: source.title, created_at: clock.now().toISOString() });
    return source;
  }

  const add = (user: number, title: string, content: string, details: Details) =>
    data.transaction(() => {
      const usual = { ...READY, original_name: fileNameOf(title), draft_revision: 0, deleted_at: null };
      // The order of the spreads matters: `details` may override the usual values, such as the
      // parse status, but not the title.
      const source = sources.insert(user, { ...usual, ...details, title });
      return keepText(user, source, { content, original_revision: source.file ? 0 : 1 });
    });

  /** `isOriginal` where the material itself has been collected anew. */
  const addRevision = (
    user: number,
    source: StoredSource,
    content: string,
    details: Details,
    isOriginal = false,
  ) =>
    data.transaction(() => {
      // Not quiet, because this is what raises the revision for the text appended below.
      const revised = sources.update(user, source.id, { ...READY, ...details });
      // `source` is still the row from before the update, so `textOf` reads the previous text and
      // its original carries over. If revision 2 has original 1, a correction stores 3 with
      // original 1, while material collected anew stores 3 with original 3.
      const original_revision = isOriginal ? revised.revision : textOf(user, source).original_revision;
      return keepText(user, revised, { content, original_revision });
    });

  /** The same text again is no new revision: pages that cite it would be reminded for nothing. */
  const revise = (user: number, source: StoredSource, content: string, details: Details) =>
    textOf(user, source).content === content
      ? sources.update(user, source.id, { ...READY, ...details }, QUIETLY)
      : addRevision(user, source, content, details);

  const ofItem = (user: number, item: number) =>
    sources.list(user).find(({ collection_item_id }) => collection_item_id === item);

  return {
    sources,
    texts,
    find,
    findLive,
    textOf,
    originalOf,
    add,
    revise,
    ofItem,
    correct: (user: number, source: StoredSource, content: string) => addRevision(user, source, content, {}),
    draftOf: (user: number, source: StoredSource) => drafts.last(user, source.id)?.content ?? "",

    collect(user: number, { content, source_url, collection_item_id, ...material }: Material) {
      const title = cutText(material.title.trim(), KNOWLEDGE_LIMITS.title) || titleFrom(content);
      // `ofItem` finds trashed sources too, and the null `deleted_at` brings such a one back when
      // its material is collected again.
      const details = {
        title,
        original_name: fileNameOf(title),
        source_url,
        collection_item_id,
        deleted_at: null,
      };
      // Without an item id there is nothing to match by, so a new source is added each time.
      const known = collection_item_id ? ofItem(user, collection_item_id) : undefined;
      if (!known) return add(user, title, content, details);
      // What the user has corrected stays for as long as the material is the same.
      if (originalOf(user, known) === content) return sources.update(user, known.id, details, QUIETLY);
      return addRevision(user, known, content, details, true);
    },

    show(user: number, source: StoredSource): KnowledgeSource {
      const text = textOf(user, source);
      const draft = drafts.last(user, source.id);
      return {
        ...sourceRow(source),
        content: text.content,
        original_content: originalOf(user, source, text),
        draft_title: draft?.title ?? "",
        draft_content: draft?.content ?? "",
      };
    },

    snapshot(user: number, source: StoredSource, revision: number): SourceSnapshot {
      const text = textOf(user, source, revision);
      // Title and texts are those of the chosen revision, while `current_revision` and
      // `deleted_at` tell how the source stands now.
      return {
        title: text.title,
        content: text.content,
        original_content: originalOf(user, source, text),
        revision,
        selected_revision: revision,
        viewed_revision: revision,
        current_revision: source.revision,
        deleted_at: source.deleted_at,
      };
    },

    saveDraft(
      user: number,
      source: StoredSource,
      draft: { title: string; content: string },
      expected: number,
    ) {
      expectRevision({ revision: source.draft_revision }, expected, sourceRow(source));
      return data.transaction(() => {
        // Removing before appending keeps at most one draft, and the transaction keeps the old one
        // if the append fails.
        drafts.removeAll(user, source.id);
        drafts.append(user, source.id, draft);
        // Quiet, since a draft leaves the source's text as it was; only the draft's own counter
        // moves, from 0 to 1 for the first.
        return sources.update(user, source.id, { draft_revision: expected + 1 }, QUIETLY);
      });
    },
  };
}

/** The one way in for whatever collects material. It may run inside the caller's transaction. */
export const collectSource = (backend: Backend, user: number, material: Material) =>
  sourceRow(createSources(backend).collect(user, material));

/** The source that a collector's record gave, unless that is in the trash. */
export function collectedSource(backend: Backend, user: number, item: number) {
  const source = createSources(backend).ofItem(user, item);
  return source && !source.deleted_at ? sourceRow(source) : undefined;
}
