import { FileText, Upload } from "lucide-react";
import { fileSize } from "@/core/format";
import { Field } from "@/core/ui";

export const MOST_FILES = 8;
const ACCEPTED = ".pdf,.docx,.md,.txt,.csv,.png,.jpg,.jpeg,.webp";

/** The unseen field lies over the whole box, so that files can be dropped on it as well as picked. */
export const FileChoice = ({ files, onChange }: { files: File[]; onChange(files: File[]): void }) => (
  <>
    <Field label={`选择文件（最多 ${MOST_FILES} 份）`}>
      {(ids) => (
        <div className="relative flex flex-col items-center gap-1 rounded-lg border border-line-strong border-dashed px-4 py-8 text-center transition-colors hover:bg-hover has-focus-visible:border-accent has-disabled:opacity-60 has-focus-visible:outline-2 has-focus-visible:outline-accent/25">
          <Upload size={22} strokeWidth={1.5} className="text-faint" />
          <p className="text-sm">点击选择，或把文件拖到这里</p>
          <p className="text-faint text-xs">PDF、Word、Markdown、文本、CSV 或图片</p>
          <input
            {...ids}
            type="file"
            multiple
            accept={ACCEPTED}
            className="absolute inset-0 size-full cursor-pointer opacity-0"
            onChange={({ target }) => onChange([...(target.files ?? [])])}
          />
        </div>
      )}
    </Field>
    <ul aria-label="已选文件" className="space-y-1.5 text-sm empty:hidden">
      {files.map((file) => (
        <li key={`${file.name}:${file.lastModified}`} className="flex items-center gap-2">
          <FileText size={14} className="shrink-0 text-faint" />
          <span className="min-w-0 flex-1 truncate">{file.name}</span>
          <span className="text-faint text-xs tabular-nums">{fileSize(file.size)}</span>
        </li>
      ))}
    </ul>
  </>
);
