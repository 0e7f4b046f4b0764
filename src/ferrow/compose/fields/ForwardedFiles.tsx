/*
 * Draws a wrapping strip of limited height with a chip for each forwarded attachment. It holds no
 * state: the cross on a chip hands that entry's key to onRemove, and the chip goes once the parent
 * passes a list without it.
 */
import { Paperclip, X } from "lucide-react";
import { formatFileSize } from "../../core/text/sizes";

export interface ForwardedAttachment {
  key: string;
  filename: string;
  size: number;
}

export const ForwardedFiles = ({
  files,
  onRemove,
}: {
  files: ForwardedAttachment[];
  onRemove(key: string): void;
}) => (
  <div className="flex max-h-24 shrink-0 flex-wrap items-center gap-1.5 overflow-y-auto px-5 py-1.5">
    <span className="text-faint text-xs">Forwarding:</span>
    {files.map(({ key, filename, size }) => (
      <span key={key} title={`${filename} · ${formatFileSize(size)}`} className="composer-chip max-w-55 pl-2">
        <Paperclip aria-hidden />
        <span className="truncate">{filename}</span>
        <button type="button" aria-label={`Don't forward ${filename}`} onClick={() => onRemove(key)}>
          <X />
        </button>
      </span>
    ))}
  </div>
);
