/*
 * Turns a base's flat pages and folder records into ordered chapters, and derives the lists shown
 * from them. buildCatalogue drops the trash, sorts the folders and groups both by chapter.
 * bookLines and wikiRows work on those groups, while listedPages filters the flat pages by scope
 * and search. Nothing here changes its input.
 */
import { compareNames } from "common/collation";
import { groupBy } from "common/groupBy";
import { type KnowledgeArticleRow, type KnowledgeBaseDetail, normaliseFolder } from "common/knowledge-bases";
import { chapterOf, directoryOf, isInScope, type Scope } from "./folders";

/** A chapter with its directories. */
export interface KnowledgeCatalogueGroup {
  root: string;
  pages: KnowledgeArticleRow[];
  /**
   * Names of the second folder level only. Pages that lie deeper count towards their second level.
   */
  branches: string[];
}

export interface Catalogue {
  /** Those that are not in the trash. */
  pages: KnowledgeArticleRow[];
  /** Every folder that has a record or a page. */
  folders: string[];
  groups: KnowledgeCatalogueGroup[];
}

/**
 * Keeps the first of equal texts and drops empty ones and undefined. A chapter's own path, for
 * which directoryOf gives undefined, therefore adds no branch.
 */
const distinct = (texts: (string | undefined)[]) =>
  [...new Set(texts)].filter((text): text is string => !!text);

export function buildCatalogue(base: Pick<KnowledgeBaseDetail, "pages" | "directories">): Catalogue {
  const places = new Map(base.directories.map(({ path, sort_order }) => [path, sort_order]));
  // Folders without a record come after all that have one. Among themselves their places are
  // equal, so the difference is 0 and the name decides.
  const placeOf = (path: string) => places.get(path) ?? Number.MAX_SAFE_INTEGER;
  const byFolderOrder = (a: string, b: string) => placeOf(a) - placeOf(b) || compareNames(a, b);

  const pages = base.pages.filter((page) => !page.deleted_at);
  const folders = distinct([...places.keys(), ...pages.map((page) => normaliseFolder(page.folder))]).sort(
    byFolderOrder,
  );
  const pagesByChapter = groupBy(pages, (page) => chapterOf(page.folder));
  const foldersByChapter = groupBy(folders, chapterOf);
  // Chapters need a sort of their own: one may first turn up through a directory, whose place says
  // nothing about the chapter's. The pages' keys are added for chapters that no folder names, such
  // as the one for unfiled pages.
  const groups = distinct([...foldersByChapter.keys(), ...pagesByChapter.keys()])
    .sort(byFolderOrder)
    .map((root) => ({
      root,
      pages: pagesByChapter.get(root) ?? [],
      branches: distinct((foldersByChapter.get(root) ?? []).map(directoryOf)),
    }));
  return { pages, folders, groups };
}

/**
 * With a start of 1, the chapter at position 0 becomes "第 1 章".
 */
export const chapterNumber = (position: number, chapterStart: number) => `第 ${position + chapterStart} 章`;

export const matchesSearch = (
  { title, folder }: Pick<KnowledgeArticleRow, "title" | "folder">,
  search: string,
) => `${title} ${folder}`.toLowerCase().includes(search.toLowerCase());

export const listedPages = (pages: KnowledgeArticleRow[], scope: Scope, search: string) =>
  pages.filter((page) => matchesSearch(page, search) && isInScope(page.folder, scope));

export type BookLine =
  | { kind: "chapter"; key: string; name: string; position: number; pageCount: number }
  | { kind: "directory"; key: string; name: string }
  | { kind: "page"; key: number; name: string; isInDirectory: boolean };

/** The lines of a book's contents: each chapter, its directories with their pages, then the pages that lie in none. */
export const bookLines = (groups: KnowledgeCatalogueGroup[]) =>
  groups.flatMap(({ root, pages, branches }, position): BookLine[] => {
    const byDirectory = groupBy(pages, (page) => directoryOf(page.folder));
    // Without an argument it gives the pages that lie directly in the chapter, which are grouped
    // under undefined.
    const pagesIn = (directory?: string) =>
      (byDirectory.get(directory) ?? []).map(
        ({ id, title }): BookLine => ({ kind: "page", key: id, name: title, isInDirectory: !!directory }),
      );
    return [
      { kind: "chapter", key: `${root}/`, name: root, position, pageCount: pages.length },
      ...branches.flatMap((name): BookLine[] => [
        { kind: "directory", key: `${root}/${name}`, name },
        ...pagesIn(name),
      ]),
      ...pagesIn(),
    ];
  });

/**
 * Without a group there are no rows, and an empty branch takes in the whole chapter. Unlike
 * matchesSearch, this trims the search and looks at titles only, not at folders.
 */
export function wikiRows(group: KnowledgeCatalogueGroup | undefined, branch: string, search: string) {
  const wanted = search.trim().toLocaleLowerCase();
  return (group?.pages ?? []).filter(
    ({ title, folder }) =>
      (!branch || directoryOf(folder) === branch) && title.toLocaleLowerCase().includes(wanted),
  );
}
