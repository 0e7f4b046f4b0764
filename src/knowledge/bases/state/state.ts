import type { SourceSnapshot } from "common/knowledge";
import type {
  KnowledgeArticle,
  KnowledgeArticleVersion,
  KnowledgeBase,
  KnowledgeBaseDetail,
} from "common/knowledge-bases";
import type { ChangedTwice } from "@/core/saving/createKeptForm";
import type { View } from "../rules/addresses";
import type { Catalogue } from "../rules/catalogue";
import { ALL_PAGES, type Scope } from "../rules/folders";

export interface ArticleWorkingCopy {
  title: string;
  content: string;
  content_html: string;
  folder: string;
}

export type RulesForm = Pick<KnowledgeBaseDetail, "name" | "description" | "rules">;

export type Dialog =
  | { kind: "create-base" }
  | { kind: "directories" }
  | { kind: "new-directory"; chapterZero: boolean }
  | { kind: "snapshot"; cited: SourceSnapshot; current?: SourceSnapshot }
  | { kind: "versions"; versions: KnowledgeArticleVersion[] };

export interface BasesState {
  bases: KnowledgeBase[];
  /** 0 on the home screen. */
  baseId: number;
  detail?: KnowledgeBaseDetail;
  catalogue: Catalogue;
  loading: boolean;
  loadError: string;
  /** One action runs at a time. */
  busyAction?: string;
  view: View;
  scope: Scope;
  search: string;
  /** Where there is no room for both: the contents of the book in place of the list. */
  showsContents: boolean;
  collapsed: boolean;
  openArticle?: KnowledgeArticle;
  /** There while the editor is shown. */
  workingCopy?: ArticleWorkingCopy;
  /** Counts the editor's openings. It stays when a new page gets its id, so that the writer keeps the caret. */
  editorKey: number;
  /** There while the rules view is shown. */
  rulesForm?: RulesForm;
  dirty: boolean;
  /** What another device has changed too, and how often a save has had to wait for a choice. */
  changedTwice: ChangedTwice[];
  refusals: number;
  dialog?: Dialog;
}

export const NO_CATALOGUE: Catalogue = { pages: [], folders: [], groups: [] };

export const NO_EDITS = {
  workingCopy: undefined,
  rulesForm: undefined,
  dirty: false,
  changedTwice: [],
  refusals: 0,
};

export const INITIAL_STATE: BasesState = {
  bases: [],
  baseId: 0,
  catalogue: NO_CATALOGUE,
  loading: true,
  loadError: "",
  view: "knowledge",
  scope: ALL_PAGES,
  search: "",
  showsContents: false,
  collapsed: false,
  editorKey: 0,
  ...NO_EDITS,
};
