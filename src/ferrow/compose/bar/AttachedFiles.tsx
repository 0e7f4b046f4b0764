/*
 * Shows the files of a mail: a button with their number, which opens a popover with the list and
 * the choice of image compression, and a separate line for a mail that waits for uploads.
 * Everything is read from the composer's state, and changes go back through its `attachments`
 * methods. Files are addressed by their position, which has to mean the same place in
 * `attachments` and in `pickedFiles`. The popover also looks after the focus, since removing a
 * row, or the last file, takes away the element that had it.
 */
import { Feather, Gauge, Image, LoaderCircle, Paperclip, X } from "lucide-react";
import { useId, useRef } from "react";
import { hasTextFocus } from "@/core/ui/viewport";
import { useSettings } from "../../core/data/settings";
import { Button, IconButton } from "../../core/kit/Button";
import { Popover, PopoverContent, PopoverTrigger } from "../../core/kit/popover";
import { formatFileSize } from "../../core/text/sizes";
import { messages } from "../../locales";
import { type AttachedFile, addressOf } from "../files/attached-file";
import { isImage } from "../files/compressing";
import { fileSymbol, filesWord, shortFileName } from "../files/file-texts";
import { isOnItsWay, namesOnTheirWay } from "../state/composer-state";
import { useComposer, useComposerState } from "../state/context";

/**
 * In the order shown. `as const` keeps each level a literal type, so that it fits `setLevel` and
 * the message keys that are built from it.
 */
const LEVELS = [
  ["low", <Feather key="low" className="size-4 text-success" />],
  ["medium", <Gauge key="medium" className="size-4 text-accent" />],
  ["original", <Image key="original" className="size-4 text-violet" />],
] as const;

function CompressionChoice() {
  const { attachments } = useComposer();
  const usual = useSettings().data?.settings.imageCompression ?? "medium";
  // The choice made for this mail comes first, then the one in the settings, then "medium", which
  // also holds while the settings are still loading.
  const chosen = useComposerState((state) => state.compression) ?? usual;
  // Radio buttons with the same name form one group, so a second composer on the page needs a name
  // of its own.
  const name = useId();
  return (
    <fieldset className="border-line border-y p-1.5">
      <legend className="float-left w-full px-1.5 py-1 font-medium text-sm">
        {messages["pages.createEmail.imageCompression.title"]()}
        <span className="block font-normal text-faint text-xs">
          {messages["pages.createEmail.imageCompression.description"]()}
        </span>
      </legend>
      {LEVELS.map(([level, icon]) => (
        <label
          key={level}
          className="clear-left flex min-h-8 cursor-pointer items-center gap-2 rounded-md px-1.5 text-sm hover:bg-hover max-md:min-h-11"
        >
          <input
            type="radio"
            name={name}
            className="accent-accent"
            checked={level === chosen}
            onChange={() => attachments.setLevel(level)}
          />
          <span className="shrink-0">{icon}</span>
          <span className="shrink-0">{messages[`pages.createEmail.imageCompression.${level}.label`]()}</span>
          <span className="text-faint text-xs">
            {messages[`pages.createEmail.imageCompression.${level}.description`]()}
          </span>
        </label>
      ))}
    </fieldset>
  );
}

/**
 * Held weakly, so that a key does not keep its file in memory once nothing else refers to it.
 */
const keys = new WeakMap<AttachedFile, string>();
/**
 * Shared by the whole module and never reset, so no two file objects get the same key.
 */
let count = 0;

function keyOf(file: AttachedFile) {
  // Files have no id, and two may share a name, so the object itself is what counts. The first one
  // asked about gets "attachment-1", the next "attachment-2", and asking about the first again
  // still gives "attachment-1". A position as key would shift when an earlier row is removed.
  if (!keys.has(file)) keys.set(file, `attachment-${++count}`);
  return keys.get(file);
}

function FileRow({ file, onRemove }: { file: AttachedFile; onRemove(): void }) {
  const { stem, extension } = shortFileName(file.name);
  // Compares objects, not names: another file object of the same name does not inherit the
  // failure.
  const hasFailed = useComposerState(({ failedFiles }) => failedFiles.includes(file));
  const isUploading = useComposerState((state) => isOnItsWay(state, file));
  // Used as a ref. React calls the returned `release` when the image goes or the ref changes, so
  // that an address is held no longer than the image that shows it.
  function showPreview(image: HTMLImageElement) {
    const [address, release] = addressOf(file);
    image.src = address;
    return release;
  }
  return (
    <li className="flex items-center gap-2 p-1.5">
      <span
        aria-hidden
        className="flex size-9 shrink-0 items-center justify-center overflow-hidden rounded-md bg-hover"
      >
        {isImage(file) ? (
          <img ref={showPreview} alt="" className="size-full object-cover" />
        ) : (
          fileSymbol(file.type)
        )}
      </span>
      <span className="min-w-0 flex-1">
        <span title={file.name} className="flex items-baseline text-sm">
          <span className="truncate">{stem}</span>
          <span className="text-faint text-xs">{extension}</span>
        </span>
        <span className="flex items-center gap-1 text-faint text-xs">
          {formatFileSize(file.size)}
          {isUploading && (
            <>
              · <LoaderCircle aria-hidden className="size-3 animate-spin" />
              Uploading…
            </>
          )}
        </span>
        {hasFailed && (
          <span role="status" className="block text-danger text-xs">
            Not uploaded yet. The next save tries again.
          </span>
        )}
      </span>
      <IconButton label={`Remove ${file.name}`} onClick={onRemove}>
        <X />
      </IconButton>
    </li>
  );
}

/** What a mail that is to go, or to close, still waits for. */
export function AwaitedFiles() {
  const { giveUpWaiting } = useComposer();
  const waitsTo = useComposerState((state) => state.waitsTo);
  const names = useComposerState(namesOnTheirWay);
  // Both are needed: uploads that nobody waits for show only in the list, and the line goes as
  // soon as no names are left.
  if (!waitsTo || !names) return null;
  return (
    <div className="flex shrink-0 items-center gap-2 border-line border-t px-3 pt-2 text-muted text-sm">
      <LoaderCircle aria-hidden className="size-4 shrink-0 animate-spin" />
      <p role="status" className="min-w-0 flex-1 truncate">
        {waitsTo === "send" ? "Sends" : "Closes"} after the upload of {names}
      </p>
      <Button variant="outline" size="xs" onClick={giveUpWaiting}>
        {waitsTo === "send" ? "Don't send yet" : "Close now"}
      </Button>
    </div>
  );
}

export function AttachedFiles() {
  const { attachments } = useComposer();
  const files = useComposerState((state) => state.attachments);
  // Rows take their key from the picked file in the same place, so a row stays the same when the
  // file object in `attachments` is exchanged for another. Without a picked file there, the
  // attached one gives the key.
  const picked = useComposerState((state) => state.pickedFiles);
  const isSending = useComposerState((state) => state.isSending);
  const isUploading = useComposerState((state) => namesOnTheirWay(state) !== "");
  // What had the focus before the popover opened, as the place to return to.
  const focusedBefore = useRef<Element>(null);
  const list = useRef<HTMLDivElement>(null);
  // Comes after the hooks, which have to run on every render. With the last file the whole popover
  // goes, the compression choice included.
  if (files.length === 0) return null;
  const word = filesWord(files.length);
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button
          variant="secondary"
          size="xs"
          aria-label={`View ${files.length} attached ${word}`}
          disabled={isSending}
        >
          {isUploading ? <LoaderCircle className="animate-spin" /> : <Paperclip />}
          {files.length}
        </Button>
      </PopoverTrigger>
      <PopoverContent
        ref={list}
        align="start"
        side="top"
        aria-label="Attachments"
        className="w-85 p-0"
        onOpenAutoFocus={() => {
          // The event comes before the popover moves the focus, so this is still the element from
          // outside.
          focusedBefore.current = document.activeElement;
        }}
        onCloseAutoFocus={(event) => {
          // With the last file its button is gone, to which the focus would go back.
          event.preventDefault();
          // A text field that has taken the focus in the meantime keeps it. Otherwise it goes back
          // to the noted element, if there was one.
          if (!hasTextFocus()) (focusedBefore.current as HTMLElement | null)?.focus();
        }}
      >
        <header className="p-3">
          <h3 className="font-medium">Attachments</h3>
          <p className="text-faint text-xs">
            {files.length} {word}
          </p>
        </header>
        <CompressionChoice />
        <ul className="max-h-62.5 overflow-y-auto p-1.5">
          {files.map((file, position) => (
            <FileRow
              key={keyOf(picked[position] ?? file)}
              file={file}
              onRemove={() => {
                // The button goes away, and with it the focus would.
                list.current?.focus();
                // `position` is the index from this render's list, the same that `files` and
                // `picked` are read with.
                attachments.remove(position);
              }}
            />
          ))}
        </ul>
      </PopoverContent>
    </Popover>
  );
}
