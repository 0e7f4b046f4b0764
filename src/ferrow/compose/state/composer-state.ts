import type { ImageCompressionLevel } from "common/webmail-settings";
import type { StoreApi } from "zustand";
import { type AttachedFile, hasArrived } from "../files/attached-file";
import type { ComposeFormValues } from "../rules/outgoing";
import type { RecipientField } from "../rules/recipients";

/** The editor's content at one moment. It outlives the editor, and its HTML is worked out only when asked for. */
export interface Body {
  text: string;
  /** Neither text nor a picture. */
  isBlank: boolean;
  /** Whether copied pictures are still on their way into it. Its HTML has none of them. */
  awaitsPictures?: boolean;
  html(): string;
}

export interface ComposerState extends ComposeFormValues {
  body: Body;
  /** What stands in the recipients' inputs and has not become an address. */
  typed: Record<RecipientField, string>;
  showsCc: boolean;
  showsBcc: boolean;
  /** As the user added them, in the order of `attachments`. */
  pickedFiles: AttachedFile[];
  /** Those of `attachments` that could not be uploaded. */
  failedFiles: AttachedFile[];
  /** Chosen for this message; until then the setting holds. */
  compression?: ImageCompressionLevel;
  draftId?: string;
  /** Whether there is anything that no save has taken along. */
  isChanged: boolean;
  saveStatus?: "saving" | "saved";
  isSending: boolean;
  /** Whether the mail has gone out already: from another window, or from here without an answer. */
  isSent: boolean;
  /** What the user has decided then. */
  sendsAgain?: boolean;
  /** What is done once the files have arrived, unless the user gives the wait up. */
  waitsTo?: "send" | "close";
  isWritingBody: boolean;
  isWritingSubject: boolean;
  /** `note` says where a text comes from that no model has written. */
  suggestion?: { text: string; note: string };
  /** Why the last try did not go out, until the next try or edit. */
  sendFailure?: string;
  question?: "attachment" | "sent" | "close" | "discard";
}

export type ComposerStore = StoreApi<ComposerState>;

/** A change that the user made. */
export type Edit = (change: Partial<ComposerState>) => void;

/** A mail can consist of files alone. */
export const isEmpty = ({ body, attachments }: ComposerState) => body.isBlank && attachments.length === 0;

export const isBusy = ({ isSending, isWritingBody }: ComposerState) => isSending || isWritingBody;

export const isOnItsWay = ({ failedFiles }: ComposerState, file: AttachedFile) =>
  !hasArrived(file) && !failedFiles.includes(file);

/** Texts, since those of two states can be compared. */
export const namesOnTheirWay = (state: ComposerState) =>
  [
    ...(state.body.awaitsPictures ? ["the copied pictures"] : []),
    ...state.attachments.filter((file) => isOnItsWay(state, file)).map(({ name }) => name),
  ].join(", ");
