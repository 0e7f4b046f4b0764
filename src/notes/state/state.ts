import type {
  QuickNote,
  QuickNoteReview,
  QuickNoteStats,
  QuickNoteTag,
  QuickNoteVersion,
} from "common/notes";

export type NotesView = "notes" | "review" | "stats" | "trash";
/** "connections" shows a note with its follow-ups and links, "edit" its text with autosave. */
export type NotePanelMode = "connections" | "edit";

export interface QuickNoteTemplate {
  id: string;
  /** At most 32 characters. */
  name: string;
  /** At most 5000 characters. */
  content: string;
}

interface QuickNoteConflict {
  /** The server's note as it is now. */
  server: QuickNote;
  /** The text whose saving met it. */
  local: string;
}

type SaveStatus =
  | ""
  | "保存中…"
  | "已自动保存"
  | "保存失败"
  | "检测到编辑冲突"
  | "已加载服务器版本"
  | "正在保留本地版本…"
  | "已保留本地版本"
  | "冲突仍未解决";

interface Stream {
  readonly userId: number;
  view: NotesView;
  /** The loaded pages of the stream, each note once. */
  notes: QuickNote[];
  listLoading: boolean;
  loadingMore: boolean;
  hasMore: boolean;
  /** Empty, or a text for the user. */
  listError: string;
  /** At most one of the three filters is set. */
  tagFilter: string;
  /** "yyyy-MM-dd" or empty. */
  dailyDate: string;
  search: string;
  /** Long notes shown in full. */
  expandedNotes: ReadonlySet<number>;
  /** The note whose pin or trash request runs; until it ends no other card can start one. */
  cardAction: number | null;
}

/** What the three other views show. */
interface OtherViews {
  viewLoading: boolean;
  viewError: string;
  stats: QuickNoteStats;
  trash: QuickNote[];
  review: Required<QuickNoteReview>;
  /** The position in the review's queue. */
  reviewIndex: number;
  reviewTag: string;
  reviewExcludedTag: string;
  /** 0 for all time. */
  reviewMonths: number;
  reviewLimit: number;
}

interface TagTree {
  /** By name, as the server lists them. */
  tags: QuickNoteTag[];
  /** Full names; may hold some that no longer exist. */
  tagOrder: readonly string[];
  collapsedTags: ReadonlySet<string>;
  draggedTag: string | null;
  tagMenu: { x: number; y: number; name: string } | null;
}

interface Composer {
  /** Kept in the browser on every change. Change it with `changeDraft`. */
  draft: string;
  /** The composer has been entered; it also shows in full while the draft holds text. */
  composerExpanded: boolean;
  /** A note is being recorded. Its text has left the draft by then. */
  saving: boolean;
  uploading: boolean;
  /** The phone's speech recognition runs. */
  recognizing: boolean;
  tagPickerOpen: boolean;
  templatePanelOpen: boolean;
  /** Phones. */
  composerSheetOpen: boolean;
  /** Phones: the format row and the insert tools inside the sheet. */
  moreToolsOpen: boolean;
  personalTemplates: readonly QuickNoteTemplate[];
  /** Of a template that is being made. It outlasts its panel. */
  templateName: string;
  savingTemplates: boolean;
}

interface OpenNote {
  /** As last saved; none means that no panel is open. */
  selectedNote: QuickNote | null;
  panelMode: NotePanelMode;
  /** What the edit panel's editor holds. Change it with `editOpenNote`. */
  editorText: string;
  /** The text has come from another device while nobody was typing here. */
  isReread: boolean;
  saveStatus: SaveStatus;
  conflict: QuickNoteConflict | null;
  related: QuickNote[];
  versions: QuickNoteVersion[];
  /** The follow-up panel saves something: notes can be neither switched nor closed. */
  followUpBusy: boolean;
  /** Nor while images upload into the edit panel. */
  panelUploading: boolean;
  /** The browser's storage has no room for the follow-up: it would go with its panel. */
  followUpAtRisk: boolean;
}

interface Layout {
  /** Wide windows: the search above the tool row. */
  searchOpen: boolean;
  exportOpen: boolean;
  /** The notes of an export are being fetched. */
  exporting: boolean;
  /** Phones. */
  phoneSearchOpen: boolean;
  /** Phones: the sheet with the list of tags. */
  actionsSheetOpen: boolean;
}

/** All that more than one piece of the quick-notes page needs to know. */
export interface NotesState extends Stream, OtherViews, TagTree, Composer, OpenNote, Layout {}

export const EMPTY_NOTE_STATS: QuickNoteStats = {
  total: 0,
  monthCount: 0,
  streak: 0,
  tagCount: 0,
  heatmap: [],
  topTags: [],
};
