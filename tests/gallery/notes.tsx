import type { QuickNoteTag } from "common/notes";
import { Hash, Send } from "lucide-react";
import { StrictMode, useRef, useState } from "react";
import { createRoot } from "react-dom/client";
import {
  Button,
  IconButton,
  MobileSheet,
  ToastProvider,
  useIsMobile,
  useMobileViewportVars,
} from "@/core/ui";
import { ComposerInsertTools } from "@/notes/composer/ComposerInsertTools";
import { NoteFormatToolbar } from "@/notes/composer/NoteFormatToolbar";
import { type NoteEditorHandle, NoteMarkdownEditor } from "@/notes/composer/NoteMarkdownEditor";
import { NoteTagPicker, TAG_PICKER_ID } from "@/notes/composer/NoteTagPicker";
import { linkedNoteId, NoteText } from "@/notes/markdown/NoteText";
import "@/index.css";

const TAGS: QuickNoteTag[] = [
  { name: "读书", count: 12 },
  { name: "读书/小说", count: 4 },
  { name: "工作", count: 31 },
  { name: "工作/读书会", count: 0 },
  { name: "灵感", count: 7 },
];

declare global {
  interface Window {
    /** What the composer holds as its owner knows it. */
    draft: string;
    setDraft(text: string): void;
    show(text: string): void;
    recorded: string[];
  }
}
window.recorded = [];

function Composer() {
  const phone = useIsMobile();
  const editor = useRef<NoteEditorHandle>(null);
  const [draft, setDraft] = useState(() => new URLSearchParams(location.search).get("draft") ?? "");
  const [uploading, setUploading] = useState(false);
  const [picking, setPicking] = useState(false);
  window.draft = draft;
  window.setDraft = setDraft;

  function record() {
    if (!draft.trim() || uploading) return;
    window.recorded.push(draft);
    setDraft("");
  }
  function closePicker() {
    setPicking(false);
    editor.current?.focus();
  }

  return (
    <div className="flex h-full min-h-0 flex-col">
      <ComposerInsertTools
        text={draft}
        change={setDraft}
        busy={setUploading}
        className={phone ? "flex-1" : undefined}
      >
        <NoteMarkdownEditor
          ref={editor}
          value={draft}
          onChange={setDraft}
          onSubmit={record}
          tags={TAGS.map(({ name }) => name)}
          ariaLabel="记录随手记"
          placeholder="写下一个想法… 输入 # 添加标签"
          className={phone ? "flex-1" : "max-h-[45dvh] min-h-20"}
        />
      </ComposerInsertTools>
      {picking && (
        <NoteTagPicker
          tags={TAGS}
          select={(name) => {
            setPicking(false);
            editor.current?.insertTag(name);
          }}
          close={closePicker}
        />
      )}
      <div className="mt-1 flex shrink-0 items-center gap-1">
        <NoteFormatToolbar format={(kind) => editor.current?.format(kind)} />
        <IconButton
          label="插入标签"
          aria-controls={TAG_PICKER_ID}
          aria-expanded={picking}
          onClick={() => (picking ? closePicker() : setPicking(true))}
        >
          <Hash size={16} />
        </IconButton>
        <Button
          kind="primary"
          icon={<Send size={14} />}
          className="ml-auto"
          disabled={!draft.trim() || uploading}
          onClick={record}
        >
          记录
        </Button>
      </div>
    </div>
  );
}

/** The composer at the head of the stream, or in its sheet on a phone, and a note below. */
function Gallery() {
  useMobileViewportVars();
  const phone = useIsMobile();
  const [text, setText] = useState("");
  window.show = setText;
  return (
    <div className="mx-auto h-dvh max-w-2xl overflow-y-auto px-4 py-8">
      {phone ? (
        <MobileSheet title="记一条" fullHeight onClose={() => {}}>
          <Composer />
        </MobileSheet>
      ) : (
        <div className="rounded-lg border border-line-strong px-4 py-3">
          <Composer />
        </div>
      )}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: a button answers its keys by a click */}
      <article
        aria-label="随手记"
        className="mt-6"
        onClick={({ target }) => {
          const id = linkedNoteId(target);
          if (id) window.recorded.push(`note ${id}`);
        }}
      >
        <NoteText text={text} />
      </article>
    </div>
  );
}

document.documentElement.classList.toggle("dark", new URLSearchParams(location.search).has("dark"));
createRoot(document.getElementById("root") as HTMLElement).render(
  <StrictMode>
    <ToastProvider>
      <Gallery />
    </ToastProvider>
  </StrictMode>,
);
