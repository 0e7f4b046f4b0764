import type { CatalogBook, ReadingBook, WeReadCandidate } from "common/reading";
import { isSameJson } from "@/core/keep-known";
import type { ChangedTwice } from "@/core/saving/createKeptForm";
import { EMPTY_YEAR_RECORD } from "../../rules/year";

export const CLOSED_EDITOR = {
  /** A new record, or the id of the one that is edited; null while the editor is closed. */
  target: null as "new" | number | null,
  /** That of the record, or the one on show when a new one was begun: the address may show another one meanwhile. */
  year: 0,
  /** These follow the kept form of the opening. */
  form: EMPTY_YEAR_RECORD,
  isEdited: false,
  changedTwice: [] as ChangedTwice[],
  refusals: 0,
  linkedBook: null as ReadingBook | null,
  /** The form as it was filled in for the user. */
  untouched: EMPTY_YEAR_RECORD,
  isSaving: false,

  catalogQuery: "",
  catalogResults: [] as CatalogBook[],
  isSearchingCatalog: false,

  weReadQuery: "",
  candidates: [] as WeReadCandidate[],
  isWeReadBusy: false,
  message: "",
  /** The user has gone over to WeRead: the book is checked when the focus comes back. */
  checksOnReturn: false,
};

export type EditorState = typeof CLOSED_EDITOR;

/** Whether the user has done something to the form, which closing it would lose. */
export const isDirty = ({ isEdited, form, untouched }: EditorState) =>
  isEdited && !isSameJson(form, untouched);
