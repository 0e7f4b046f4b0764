import type { CatalogBook, ReadingBook, WeReadCandidate } from "common/reading";
import { isSameJson } from "@/core/keep-known";
import { EMPTY_YEAR_RECORD } from "../../rules/year";

export const CLOSED_EDITOR = {
  /** A new record, or the id of the one that is edited; null while the editor is closed. */
  target: null as "new" | number | null,
  /** The year on show when it opened: the address may show another one meanwhile. */
  year: 0,
  form: EMPTY_YEAR_RECORD,
  /** The record as it is stored. */
  baseline: EMPTY_YEAR_RECORD,
  /** The form as it was filled in for the user. */
  untouched: EMPTY_YEAR_RECORD,
  isSaving: false,

  catalogQuery: "",
  catalogResults: [] as CatalogBook[],
  isSearchingCatalog: false,

  linkedBook: null as ReadingBook | null,
  weReadQuery: "",
  candidates: [] as WeReadCandidate[],
  isWeReadBusy: false,
  message: "",
  /** The user has gone over to WeRead: the book is checked when the focus comes back. */
  checksOnReturn: false,
};

export type EditorState = typeof CLOSED_EDITOR;

/** Whether the user has done something to the form, which closing it would lose. */
export const isDirty = ({ form, untouched }: EditorState) => !isSameJson(form, untouched);
