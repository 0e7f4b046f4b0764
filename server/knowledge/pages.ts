import {
  type KnowledgeArticle,
  type KnowledgeArticleRow,
  type KnowledgeArticleVersion,
  normaliseFolder,
} from "common/knowledge-bases";
import type { Backend } from "../core/backend";
import { notFound, Refusal } from "../core/http";
import { createBases } from "./bases";
import { createEvidence } from "./evidence";
import { wordsOf } from "./organizing/words";
import { type Citation, PAGE, PAGE_VERSION, QUIETLY, type StoredPage } from "./records";

interface Writing {
  title: string;
  folder?: string;
  content?: string | null;
  /** Left out beside a new text, it is emptied: the reader would go on showing the old one. */
  content_html?: string | null;
  citations?: Citation[];
}

export function pageRow({ id, title, folder, revision, updated_at, starred, deleted_at }: StoredPage) {
  return { id, title, folder, revision, updated_at, starred, deleted_at } satisfies KnowledgeArticleRow;
}

export function createPages(backend: Backend) {
  const { data, clock } = backend;
  const pages = data.collection(PAGE);
  const versions = data.bulky(PAGE_VERSION);
  const { touch } = createBases(backend);
  const { evidenceOf } = createEvidence(backend);

  function find(user: number, id: number) {
    const page = pages.get(user, id);
    if (!page) throw notFound("知识页不存在或已被删除");
    return page;
  }

  function versionOf(user: number, page: StoredPage, revision = page.revision) {
    const [version] = versions.page(user, page.id, { after: revision - 1, before: revision + 1 });
    if (!version) throw notFound("这个历史版本不存在");
    return version;
  }

  function fieldsOf({ title, folder = "", content, citations = [] }: Writing) {
    const words = wordsOf(`${title}\n${content ?? ""}`).join(" ");
    return {
      title,
      folder: normaliseFolder(folder),
      citations,
      words,
      updated_at: clock.now().toISOString(),
    };
  }

  function keepVersion(user: number, page: StoredPage, writing: Writing, reason: string) {
    const texts = { content: writing.content ?? "", content_html: writing.content_html ?? "" };
    versions.append(user, page.id, { ...texts, title: page.title, reason, created_at: page.updated_at });
    touch(user, page.base_id);
    return page;
  }

  function save(user: number, page: StoredPage, wanted: Writing, reason: string) {
    const { content, content_html } = wanted.content === undefined ? versionOf(user, page) : wanted;
    const writing = { folder: page.folder, citations: page.citations, content, content_html, ...wanted };
    return data.transaction(() =>
      keepVersion(user, pages.update(user, page.id, fieldsOf(writing)), writing, reason),
    );
  }

  return {
    pages,
    versions,
    find,
    save,
    textOf: (user: number, page: StoredPage) => versionOf(user, page).content,
    findLive(user: number, id: number) {
      const page = find(user, id);
      if (page.deleted_at) throw new Refusal(409, "这篇知识已在回收站，请先恢复");
      return page;
    },
    show(user: number, page: StoredPage): KnowledgeArticle {
      const { content, content_html } = versionOf(user, page);
      return {
        ...pageRow(page),
        base_id: page.base_id,
        content,
        content_html,
        sources: evidenceOf(user, page),
      };
    },
    create: (user: number, base_id: number, writing: Writing, reason: string) =>
      data.transaction(() => {
        const page = pages.insert(user, { ...fieldsOf(writing), base_id, starred: false, deleted_at: null });
        return keepVersion(user, page, writing, reason);
      }),
    history: (user: number, page: StoredPage): KnowledgeArticleVersion[] =>
      versions
        .page(user, page.id, { newestFirst: true })
        .map(({ sequence, reason, created_at, content }) => ({
          revision: sequence,
          reason,
          created_at,
          content,
        })),
    restore(user: number, page: StoredPage, revision: number) {
      const { content, content_html } = versionOf(user, page, revision);
      return save(user, page, { title: page.title, content, content_html }, `恢复到 v${revision}`);
    },
    star: (user: number, page: StoredPage, starred: boolean) =>
      pages.update(user, page.id, { starred }, QUIETLY),
    trash: (user: number, page: StoredPage, restore: boolean) =>
      data.transaction(() => {
        const { updated_at } = touch(user, page.base_id);
        return pages.update(user, page.id, { deleted_at: restore ? null : updated_at }, QUIETLY);
      }),
  };
}
