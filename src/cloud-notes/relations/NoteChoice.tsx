import type { CloudNoteOption } from "common/cloud-notes";
import { noteExcerpt } from "./noteExcerpt";

interface NoteChoiceProps {
  note: Pick<CloudNoteOption, "title" | "content">;
  detail?: string;
  choose(): void;
}

export const NoteChoice = ({ note, detail, choose }: NoteChoiceProps) => (
  <button
    type="button"
    onClick={choose}
    className="block w-full rounded-md p-2 text-left hover:bg-hover active:bg-pressed"
  >
    <span className="block truncate font-medium">{note.title || "无标题"}</span>
    <span className="line-clamp-2 break-all text-muted text-sm">{noteExcerpt(note.content)}</span>
    {detail && <span className="mt-0.5 block truncate text-faint text-xs">{detail}</span>}
  </button>
);
