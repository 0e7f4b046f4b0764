import { newId } from "common/new-id";
import { extractNoteTags } from "common/note-tags";
import { isInTag } from "common/tag-paths";
import { api } from "@/core/api";
import type { NoteEditorHandle } from "../composer/NoteMarkdownEditor";
import { type Parcel, readOutbox, writeOutbox } from "./outbox";
import { messageOf, type Page } from "./page";
import type { StartData } from "./start-data";
import { draftKey, parseQuickNoteDraft, writeDraftText } from "./stored-draft";
import type { StreamService } from "./stream";

/** Who writes the next thought at once finds the composer as it was. */
const COLLAPSE_MS = 1000;

export interface ComposerActions {
  /** Shows the composer, on phones in its sheet, and gives it the focus unless told not to. */
  openComposer(focus?: boolean): void;
  /** Ignored while a note is being recorded or images upload. */
  closeComposerSheet(): void;
  /** The composer's editor comes and goes; whoever shows it gives this as its ref. */
  connectComposer(editor: NoteEditorHandle | null): void;
  /** Puts the cursor into the composer's editor, as soon as there is one. */
  focusComposer(): void;
  changeDraft(text: string): void;
  /** Records the draft as a note. Its text leaves the draft at once, so that the next thought can be typed. */
  createNote(): Promise<void>;
}

export function openComposerActions(page: Page, stream: StreamService, { refreshCounts }: StartData) {
  const { getState, setState, toast, userId } = page;
  const storedDraft = draftKey(userId);
  let editor: NoteEditorHandle | null = null;
  let focusWanted = false;
  let outbox: Parcel[] = [];
  /** The answer to a failed request may only have got lost: the same text goes out under the same key again. */
  const failedKeys = new Map<string, string>();
  let collapsing: ReturnType<typeof setTimeout> | undefined;

  function keepOutbox(parcels: Parcel[]) {
    outbox = parcels;
    writeOutbox(userId, parcels);
  }

  function changeDraft(text: string) {
    setState({ draft: text });
    writeDraftText(storedDraft, text);
  }

  function focusComposer() {
    focusWanted = !editor;
    editor?.focus();
  }

  function packDraft(): Parcel {
    const { draft, tagFilter, dailyDate } = getState();
    let content = draft.trim();
    if (tagFilter && !extractNoteTags(content).some((tag) => isInTag(tag, tagFilter)))
      content += `\n#${tagFilter}`;
    return {
      key: failedKeys.get(content) ?? newId(),
      draft,
      note: {
        content,
        tags: extractNoteTags(content),
        is_daily: dailyDate !== "",
        daily_date: dailyDate || undefined,
      },
    };
  }

  function takeBack(error: unknown) {
    for (const { note, key } of outbox) failedKeys.set(note.content, key);
    const texts = [...outbox.map(({ draft }) => draft), getState().draft].filter((text) => text.trim());
    changeDraft(texts.join("\n\n"));
    keepOutbox([]);
    setState({ composerExpanded: true });
    toast.error(messageOf(error, "记录失败，草稿已保留"));
  }

  async function sendOutbox() {
    if (getState().saving) return;
    setState({ saving: true });
    for (let parcel = outbox[0]; parcel; parcel = outbox[0]) {
      try {
        const note = await api.notes.create(parcel.note, parcel.key);
        failedKeys.delete(parcel.note.content);
        keepOutbox(outbox.slice(1));
        stream.addToStream(note);
        refreshCounts();
        toast.success("随手记已记录");
      } catch (error) {
        takeBack(error);
      }
    }
    setState(({ draft, composerSheetOpen }) => ({
      saving: false,
      composerSheetOpen: composerSheetOpen && draft !== "",
    }));
    clearTimeout(collapsing);
    collapsing = setTimeout(collapse, COLLAPSE_MS);
  }

  function collapse() {
    const { draft, tagPickerOpen, templatePanelOpen } = getState();
    if (!draft && !tagPickerOpen && !templatePanelOpen) setState({ composerExpanded: false });
  }

  const actions: ComposerActions = {
    openComposer(focus = true) {
      setState({ view: "notes", composerExpanded: true });
      if (page.isPhone()) setState({ composerSheetOpen: true, moreToolsOpen: false });
      if (focus) requestAnimationFrame(focusComposer);
    },
    closeComposerSheet() {
      const { saving, uploading } = getState();
      if (!saving && !uploading)
        setState({ composerSheetOpen: false, tagPickerOpen: false, templatePanelOpen: false });
    },
    connectComposer(handle) {
      editor = handle;
      if (focusWanted) focusComposer();
    },
    focusComposer,
    changeDraft,
    async createNote() {
      const { draft, uploading } = getState();
      if (!draft.trim()) return;
      if (uploading) {
        toast.info("图片上传中，请稍候再记录");
        return;
      }
      keepOutbox([...outbox, packDraft()]);
      changeDraft("");
      await sendOutbox();
    },
  };

  /** Another window changed the draft. Where both showed the same text, this one goes along. */
  function followOtherWindow({ key, oldValue, newValue }: StorageEvent) {
    if (key !== storedDraft || newValue === null) return;
    if (parseQuickNoteDraft(oldValue ?? "").text === getState().draft)
      setState({ draft: parseQuickNoteDraft(newValue).text });
  }

  return {
    actions,
    startComposer() {
      outbox = readOutbox(userId);
      if (outbox.length > 0) sendOutbox();
      window.addEventListener("storage", followOtherWindow);
      return () => window.removeEventListener("storage", followOtherWindow);
    },
  };
}
