/*
 * Wraps a note's editor with image upload, dictation, date and time buttons and a strip of the
 * note's images. Pasted, dropped and picked files meet in upload, which sends them one after
 * another and writes a Markdown image for each. Every insertion passes through append, which reads
 * the current text and hands the whole new text to change. The caller owns the text and learns
 * through busy when an upload runs.
 */
import { toLocalDateText } from "common/days";
import { CalendarDays, Clock, ImagePlus, Mic } from "lucide-react";
import {
  type ClipboardEvent,
  type DragEvent,
  type ReactNode,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { api } from "@/core/api";
import { formatClock } from "@/core/format/dates";
import { isCopiedText } from "@/core/markdown/editor-shared";
import { messageOf } from "@/core/messageOf";
import { Button, classes, keepFocus, Spinner, useToast } from "@/core/ui";
import { noteImages } from "../markdown/links";
import { type EnclosedEditor, EnclosingTools } from "./enclosing-tools";
import { useDictation } from "./useDictation";

interface ComposerInsertToolsProps {
  text: string;
  /** Replaces the whole text. */
  change(text: string): void;
  /** Told whether an upload runs. */
  busy(uploading: boolean): void;
  disabled?: boolean;
  showTools?: boolean;
  showImages?: boolean;
  className?: string;
  /** The editor of this text. */
  children: ReactNode;
}

const IMAGE_TYPES = ["image/png", "image/jpeg", "image/gif", "image/webp", "image/avif"];
/**
 * Equals 10,485,760 bytes; a file of exactly this size still passes, as upload refuses only larger
 * ones.
 */
const MOST_BYTES = 10 * 1024 * 1024;

/**
 * Wider than IMAGE_TYPES on purpose of the message: a pasted image/bmp is taken here and then
 * refused by upload with a notice, instead of falling through to the editor.
 */
const isImage = ({ type }: { type: string }) => type.startsWith("image/");

function pastedImages(clipboard: DataTransfer): File[] {
  // Copied text can bring a picture of itself along. An empty result leaves the paste to the
  // editor.
  if (isCopiedText(clipboard.getData("text/html"))) return [];
  const { files, items } = clipboard;
  const images = [...files].filter(isImage);
  if (images.length > 0) return images;
  // Used when the file list holds no image. getAsFile may give null, which flatMap drops through
  // the empty array.
  return [...items]
    .filter((item) => item.kind === "file" && isImage(item))
    .flatMap((item) => item.getAsFile() ?? []);
}

/**
 * During a drag the browser reveals only the types, not the files, so this is all that can be
 * asked before the drop.
 */
const carriesFiles = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes("Files");

/** Adds to a note's editor what the keyboard cannot: images, speech, the date and the time. All go to the text's end. */
export function ComposerInsertTools(props: ComposerInsertToolsProps) {
  const { text, disabled = false, showTools = true, showImages = true, className, children } = props;
  const toast = useToast();
  const latest = useRef(props);
  // Uploads and dictation finish long after the render that started them; through this ref they
  // reach the current text and callbacks.
  latest.current = props;
  const editor = useRef<EnclosedEditor>(null);
  const picker = useRef<HTMLInputElement>(null);
  const present = useRef(false);
  // A ref beside the state, because a second paste can arrive before React has rendered uploading
  // as true.
  const uploadRuns = useRef(false);
  const [uploading, setUploading] = useState(false);
  const [dropping, setDropping] = useState(false);
  const images = useMemo(() => noteImages(text), [text]);
  // Speech runs on after a space or a line break; after anything else it starts a new line.
  const { listening, listen } = useDictation((speech) => append(speech, /\s$/));

  useEffect(() => {
    // Set in the effect and not only at creation, since StrictMode runs the cleanup and then the
    // effect again on the same refs in development.
    present.current = true;
    latest.current.busy(false);
    return () => {
      present.current = false;
      latest.current.busy(false);
    };
  }, []);

  /** On a new line, unless the text ends in what needs none. The editor has the new text on return. */
  function append(addition: string, needsNone?: RegExp) {
    // The editor's own text comes first, the text prop only where no editor is connected.
    const before = editor.current?.text() ?? latest.current.text;
    // An empty text gets no break. Images pass no pattern, so two of them after "a" give "a", a
    // line break, the first image with its break, then a blank line before the second.
    const apart = before && !needsNone?.test(before) ? "\n" : "";
    // Rendering at once lets the next append, or goToEnd, find the text that was just added.
    flushSync(() => latest.current.change(before + apart + addition));
  }

  function appendAndGoOn(addition: string) {
    append(addition, /\n$/);
    editor.current?.goToEnd();
  }

  async function upload(files: File[]) {
    if (disabled || files.length === 0) return;
    // A second batch is turned away, not queued.
    if (uploadRuns.current) {
      toast.info("图片上传中，请稍候再添加");
      return;
    }
    uploadRuns.current = true;
    setUploading(true);
    latest.current.busy(true);
    try {
      // One at a time, so the images stand in the order of the files. A wrong type or size skips
      // that file only, while a failed request ends the loop and keeps what was added before.
      for (const file of files) {
        if (!IMAGE_TYPES.includes(file.type)) toast.error("请选择 PNG、JPEG、GIF、WebP 或 AVIF 图片");
        else if (file.size > MOST_BYTES) toast.error("每张图片不能超过 10 MB");
        else {
          const { url } = await api.notes.upload(file);
          // Once the editor is gone its text must not change any more; the remaining files are not
          // sent.
          if (!present.current) return;
          append(`![](${url})\n`);
        }
      }
    } catch (error) {
      if (present.current) toast.error(messageOf(error, "图片上传失败，请重试"));
    } finally {
      uploadRuns.current = false;
      // After unmounting, the effect's cleanup has already reported that nothing is busy.
      if (present.current) {
        setUploading(false);
        latest.current.busy(false);
      }
    }
  }

  // The editor would take the files for text: it must not see these events.
  function paste(event: ClipboardEvent) {
    const pasted = pastedImages(event.clipboardData);
    // Without images the event goes on to the editor as an ordinary paste.
    if (pasted.length === 0) return;
    event.preventDefault();
    event.stopPropagation();
    void upload(pasted);
  }

  function drop(event: DragEvent) {
    setDropping(false);
    // Dragged text is left to the editor. Files are always taken, even while disabled, when upload
    // drops them without a word.
    if (!carriesFiles(event)) return;
    event.preventDefault();
    event.stopPropagation();
    void upload([...event.dataTransfer.files]);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: files dropped anywhere on the editor are taken
    <div
      className={classes("relative flex min-h-0 flex-col", className)}
      onPasteCapture={paste}
      onDragOverCapture={(event) => {
        if (!carriesFiles(event)) return;
        // Browsers allow a drop only where dragover has been cancelled.
        event.preventDefault();
        if (!dropping) setDropping(true);
      }}
      onDragLeave={(event) => {
        // This also fires when the pointer moves onto a child, which is no leaving. Outside the
        // window relatedTarget is null, and the overlay goes.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDropping(false);
      }}
      onDropCapture={drop}
    >
      <EnclosingTools value={editor}>{children}</EnclosingTools>
      {showImages && (images.length > 0 || uploading) && (
        <div className="mt-2 flex shrink-0 gap-2 overflow-x-auto">
          {images.map(({ url, alt }, index) => (
            <img
              // biome-ignore lint/suspicious/noArrayIndexKey: one image may stand in a note twice
              key={`${index} ${url}`}
              src={url}
              alt={alt || "随手记图片"}
              className="size-14 shrink-0 rounded-md border border-line object-cover"
            />
          ))}
          {uploading && (
            <span className="flex size-14 shrink-0 items-center justify-center rounded-md bg-hover text-faint">
              <Spinner size={16} />
            </span>
          )}
        </div>
      )}
      {showTools && (
        // biome-ignore lint/a11y/noStaticElementInteractions: a press on a tool leaves the focus, and a phone's keyboard, to the editor
        <div
          className="-mx-2 mt-1 flex shrink-0 flex-wrap items-center max-md:mx-0 max-md:justify-between print:hidden"
          onMouseDown={keepFocus}
        >
          <Tool
            icon={<CalendarDays size={14} />}
            title="插入日期"
            disabled={disabled}
            onClick={() => appendAndGoOn(toLocalDateText(new Date()))}
          >
            日期
          </Tool>
          <Tool
            icon={<Clock size={14} />}
            title="插入时间"
            disabled={disabled}
            onClick={() => appendAndGoOn(formatClock(new Date()))}
          >
            时间
          </Tool>
          <Tool icon={<Mic size={14} />} title="语音转文字" disabled={disabled || listening} onClick={listen}>
            {listening ? "正在聆听…" : "语音输入"}
          </Tool>
          <Tool
            icon={uploading ? <Spinner size={14} /> : <ImagePlus size={14} />}
            title="添加图片"
            disabled={disabled || uploading}
            onClick={() => picker.current?.click()}
          >
            {uploading ? "图片上传中…" : "添加图片"}
          </Tool>
          <span className="ml-2 text-faint text-xs max-md:sr-only">可粘贴图片 · 每张最大 10 MB</span>
        </div>
      )}
      <input
        ref={picker}
        type="file"
        accept={IMAGE_TYPES.join(",")}
        multiple
        hidden
        onChange={(event) => {
          // Copied first, because clearing the input empties its file list. Without the clearing,
          // choosing the same file again would raise no change event.
          const chosen = [...(event.target.files ?? [])];
          event.target.value = "";
          void upload(chosen);
        }}
      />
      {dropping && (
        <div className="pointer-events-none absolute inset-0 flex items-center justify-center rounded-md border border-accent border-dashed bg-accent-soft/90 font-medium text-accent text-sm">
          松开即可添加图片
        </div>
      )}
    </div>
  );
}

interface ToolProps {
  icon: ReactNode;
  title: string;
  disabled: boolean;
  onClick(): void;
  children: ReactNode;
}

const Tool = (props: ToolProps) => <Button kind="quiet" size="sm" {...props} />;
