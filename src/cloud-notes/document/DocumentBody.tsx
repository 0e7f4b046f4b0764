import { type ReactNode, type RefObject, Suspense, use, useEffect, useRef, useState } from "react";
import { useNavigate } from "react-router";
import { api } from "@/core/api";
import { LINE_SPACING, type LineSpacing } from "@/core/markdown/editor-shared";
import { messageOf } from "@/core/messageOf";
import { usePreferences } from "@/core/preferences";
import { useBackDismiss, useIsMobile, useToast } from "@/core/ui";
import { CloudNoteEditor } from "../editor";
import type { CloudNoteEditorProps } from "../editor/session";
import { CloudNoteOutline } from "../preview/CloudNoteOutline";
import { CloudNotePreview } from "../preview/CloudNotePreview";
import { SourceEditor } from "../source/SourceEditor";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import type { CloudNotesState } from "../state/state";
import { FirstText } from "./FirstText";
import "../editor/note-page.css";

type Attachments = Pick<CloudNoteEditorProps, "uploadAttachment" | "openAttachment">;

interface NoteTextProps extends Attachments {
  /** Whether the text that came before the editor still has to stay. */
  isHeld: boolean;
  /** Whether it had the focus when the editor took its place. */
  isWriting: RefObject<boolean>;
}

const NEVER = new Promise<never>(() => {});

/** The open note's scrolling column, with `children` above the text, and the outline beside it. */
export function DocumentBody({ children, ...attachments }: Attachments & { children: ReactNode }) {
  const outlineOpen = useCloudNotes((state) => state.outlineOpen);
  const [isHeld, hold] = useState(false);
  const isWriting = useRef(false);
  return (
    <>
      <div data-printed className="min-w-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex min-h-full max-w-4xl flex-col px-4 md:px-10">
          {children}
          <Suspense fallback={<FirstText hold={hold} isWriting={isWriting} />}>
            <NoteText {...attachments} isHeld={isHeld} isWriting={isWriting} />
          </Suspense>
        </div>
      </div>
      {outlineOpen && <Outline />}
    </>
  );
}

const lastHtmlOf = ({ draft, currentNote }: CloudNotesState) =>
  draft.content_html || currentNote?.last_html || "";

function Outline() {
  const store = useCloudNotesStore();
  const content = useCloudNotes((state) => state.draft.content);
  const formatted = useCloudNotes(lastHtmlOf);
  const close = () => store.setState({ outlineOpen: false });
  useBackDismiss(true, close, 70);
  return <CloudNoteOutline content={content} formatted={formatted} mobile={useIsMobile()} close={close} />;
}

function NoteText({ isHeld, isWriting, ...attachments }: NoteTextProps) {
  if (isHeld) use(NEVER);
  const store = useCloudNotesStore();
  const noteId = useCloudNotes((state) => state.currentNote?.id ?? 0);
  const { title, content, content_html } = useCloudNotes((state) => state.draft);
  // What is typed into a note in the trash would be dropped.
  const mode = useCloudNotes((state) =>
    state.previewMode || state.trashMode ? "preview" : state.editorMode,
  );
  const preferred = usePreferences().getPref("cloudNoteLineSpacing", "standard");
  const lineSpacing = (preferred in LINE_SPACING ? preferred : "standard") as LineSpacing;
  const navigate = useNavigate();
  const isPhone = useIsMobile();
  const toast = useToast();
  // An editor that comes later, by a change of mode, finds the page scrolled.
  const isJustOpened = useRef(true);
  useEffect(() => {
    isJustOpened.current = false;
  }, []);

  // Colours and the like stand only in the HTML: a slip in the source that is taken back must not cost them.
  const formatted = useRef({ content, content_html });
  if (content_html) formatted.current = { content, content_html };
  const { current } = formatted;
  const lastHtml = useCloudNotes((state) => current.content_html || lastHtmlOf(state));

  const change = (markdown: string, html = markdown === current.content ? current.content_html : "") =>
    store.changeCloudDraft({ content: markdown, content_html: html }, noteId);

  async function uploadCloudNoteImage(file: File) {
    try {
      return (await api.notes.upload(file)).url ?? null;
    } catch (error) {
      toast.error(messageOf(error, "图片上传失败"));
      return null;
    }
  }

  /** The task itself is made by the server, from the task line that is saved with the note. */
  async function createLinkedTodo(text: string) {
    if (!text.replace(/^[-*•]\s*/, "")) return false;
    try {
      await api.todoTags.create({ name: "云笔记", color: "#8b5cf6" });
    } catch (error) {
      const message = messageOf(error, "创建关联待办失败");
      if (!message.includes("已存在同名标签")) {
        toast.error(message);
        return false;
      }
    }
    toast.success("已转为待办，保存后同步到待办清单");
    return true;
  }

  function openMention(id: number) {
    // A note that was opened in the list has no address yet, to which the way back could lead. On a phone that leads to
    // the list.
    if (!isPhone) navigate({ search: `?note=${noteId}` }, { replace: true });
    navigate(`/cloud-notes?note=${id}`);
  }

  if (mode === "preview")
    return (
      <CloudNotePreview title={title} content={content} formatted={lastHtml} lineSpacing={lineSpacing} />
    );
  const shared = {
    value: content,
    lineSpacing,
    onChange: change,
    onBlur: () => void store.requestCloudSave(noteId),
    uploadImage: uploadCloudNoteImage,
  };
  if (mode === "source") return <SourceEditor {...shared} />;
  return (
    <CloudNoteEditor
      {...shared}
      {...attachments}
      noteId={noteId}
      htmlValue={content_html}
      lastHtml={lastHtml}
      isInserted={(markdown) => markdown === store.getState().insertedContent}
      onFormatted={(html) => store.takeCloudHtml(html, noteId)}
      startsAtTop={isJustOpened.current}
      startsWriting={() => isJustOpened.current && (isWriting.current || store.getState().todayMode)}
      openMention={openMention}
      createLinkedTodo={createLinkedTodo}
    />
  );
}
