import { folderSegments } from "common/knowledge-bases";

export const UNFILED = "未分类";

export const chapterOf = (folder: string) => folderSegments(folder)[0] ?? UNFILED;

export const directoryOf = (folder: string): string | undefined => folderSegments(folder)[1];

/** What the catalogue lists: all pages (""), a chapter ("产品") or one of its directories ("产品/体验设计"). */
export type Scope = string;

export const ALL_PAGES: Scope = "";

export function isInScope(folder: string, scope: Scope) {
  const [chapter, directory] = scope.split("/");
  if (!chapter) return true;
  return chapterOf(folder) === chapter && (!directory || directoryOf(folder) === directory);
}
