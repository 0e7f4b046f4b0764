import { newId } from "common/new-id";
import { extractNoteTags } from "common/note-tags";
import { isInTag } from "common/tag-paths";
import { api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { createKeeper, guardLeaving, guardUnload, onPageHidden } from "@/core/saving";
import { localStore, type OtherTabWrite, onOtherTabWrite } from "@/core/storage";
import type { NoteEditorHandle } from "../composer/NoteMarkdownEditor";
import { type DraftPart, editParts, isDraftParts, joinParts } from "./draft-parts";
import { addToOutbox, type Parcel, readOutbox, removeFromOutbox } from "./outbox";
import type { Page } from "./page";
import type { StartData } from "./start-data";
import { draftKey, parseQuickNoteDraft, writeDraftText } from "./stored-draft";
import type { StreamService } from "./stream";

const AT_REST = {
  composerExpanded: false,
  composerSheetOpen: false,
  tagPickerOpen: false,
  templatePanelOpen: false,
};

interface ComposerActions {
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

export function createComposerActions(page: Page, stream: StreamService, { refreshCounts }: StartData) {
  const { getState, setState, toast, userId } = page;
  const storedDraft = draftKey(userId);
  const storedParts = `brenlow.notes.returned:${userId}`;
  let editor: NoteEditorHandle | null = null;
  let focusWanted = false;
  let isShown = false;
  /** Only this page has the draft: the browser's storage is full. */
  let isAtRisk = false;
  /** The part of the outbox that this page sends, oldest first. */
  let waiting: Parcel[] = [];
  /** What the draft consists of once a recording has failed. Otherwise none: it is one new note. */
  let parts = readParts(getState().draft);

  function readParts(text: string) {
    const stored = localStore.readJson(storedParts, isDraftParts) ?? [];
    return joinParts(stored) === text ? stored : [];
  }

  const keeper = createKeeper(() => {
    const { draft } = getState();
    // First: other tabs read them when they hear of the draft.
    localStore.writeJson(storedParts, parts.length > 0 ? parts : null);
    isAtRisk = !writeDraftText(storedDraft, draft) && draft !== "";
  });

  function showDraft(draft: string, itsParts: DraftPart[]) {
    parts = itsParts;
    setState({ draft });
    keeper.storeAfterKey(draft.length);
  }

  const changeDraft = (text: string) =>
    showDraft(text, parts.length > 0 && text.trim() ? editParts(parts, text) : []);

  function focusComposer() {
    focusWanted = !editor;
    editor?.focus();
  }

  function pack({ key, text }: DraftPart): Parcel {
    const { tagFilter, dailyDate } = getState();
    let content = text.trim();
    if (tagFilter && !extractNoteTags(content).some((tag) => isInTag(tag, tagFilter)))
      content += `\n#${tagFilter}`;
    return {
      key,
      draft: text,
      note: {
        content,
        tags: extractNoteTags(content),
        is_daily: dailyDate !== "",
        daily_date: dailyDate || undefined,
      },
    };
  }

  const partsOf = (draft: string) => (parts.length > 0 ? parts : [{ key: newId(), text: draft }]);

  /**
   * Puts all that waits before what has been typed since: that is another note. So is what will be typed, if the cursor
   * waits for it. Who comes back to the composer later sees the returned text, and goes on with that.
   */
  function takeBack() {
    const returned = waiting.map(({ key, draft }) => ({ key, text: draft }));
    const typed = partsOf(getState().draft);
    const next = editor?.hasFocus() ? typed.at(-1) : undefined;
    const all = [...returned, ...typed].filter((part) => part.text.trim() || part === next);
    showDraft(joinParts(all), all);
    keeper.flush();
    removeFromOutbox(userId, waiting);
  }

  async function sendWaiting() {
    if (getState().saving) return;
    setState({ saving: true });
    for (let parcel = waiting[0]; parcel && page.isSignedIn(); parcel = waiting[0]) {
      try {
        const note = await api.notes.create(parcel.note, parcel.key);
        waiting.shift();
        removeFromOutbox(userId, [parcel]);
        stream.addToStream(note);
        refreshCounts();
        toast.success("随手记已记录");
      } catch (error) {
        // A page that was left no longer knows the draft: the next one sends these notes again.
        if (isShown) takeBack();
        waiting = [];
        toast.error(messageOf(error, "记录失败，草稿已保留"));
      }
    }
    const { draft, uploading } = getState();
    setState({ saving: false, ...(!draft && !uploading && AT_REST) });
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
      const parcels = partsOf(draft)
        .filter(({ text }) => text.trim())
        .map(pack);
      waiting.push(...parcels);
      addToOutbox(userId, parcels);
      changeDraft("");
      await sendWaiting();
    },
  };

  /** Another window changed the draft. Where both showed the same text, this one goes along. */
  function followOtherWindow({ key, oldValue, newValue }: OtherTabWrite) {
    if (key !== storedDraft || newValue === null) return;
    if (parseQuickNoteDraft(oldValue ?? "").text !== getState().draft) return;
    const draft = parseQuickNoteDraft(newValue).text;
    parts = readParts(draft);
    setState({ draft });
  }

  return {
    actions,
    startComposer() {
      isShown = true;
      waiting = readOutbox(userId);
      if (waiting.length > 0) sendWaiting();
      const mayLeave = () => !isAtRisk || window.confirm("草稿尚未保存，确定放弃并离开吗？");
      const stops = [
        onOtherTabWrite(followOtherWindow),
        guardUnload(() => isAtRisk),
        guardLeaving("/notes", mayLeave),
        onPageHidden(keeper.flush),
      ];
      return () => {
        isShown = false;
        for (const stop of stops) stop();
        keeper.flush();
      };
    },
  };
}
