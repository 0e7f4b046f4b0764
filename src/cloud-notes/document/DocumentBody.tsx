import { type ReactNode, Suspense, useEffect, useRef } from "react";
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
import "../editor/note-page.css";

type Attachments = Pick<CloudNoteEditorProps, "uploadAttachment" | "openAttachment">;

/** The open note's scrolling column, with `children` above the text, and the outline beside it. */
export function DocumentBody({ children, ...attachments }: Attachments & { children: ReactNode }) {
  const outlineOpen = useCloudNotes((state) => state.outlineOpen);
  return (
    <>
      <div data-printed className="min-w-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex min-h-full max-w-4xl flex-col px-4 md:px-10">
          {children}
          <Suspense>
            <NoteText {...attachments} />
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

function NoteText(attachments: Attachments) {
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
      onFormatted={(html) => store.takeCloudHtml(html, noteId)}
      startsAtTop={isJustOpened.current}
      startsWriting={isJustOpened.current && store.getState().todayMode}
      openMention={(id) => navigate(`/cloud-notes?note=${id}`)}
      createLinkedTodo={createLinkedTodo}
    />
  );
}
