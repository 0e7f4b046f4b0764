/*
 * Two buttons that download the notes as Markdown or HTML through useNoteExport.
 */
import { CodeXml, FileText } from "lucide-react";
import { Button } from "@/core/ui";
import { useNotes } from "../state/NotesProvider";
import { useNoteExport } from "./useNoteExport";

/** The choice of a format; `verb` stands before its name. */
export default function ExportFormats({ verb = "" }: { verb?: string }) {
  const { exportMarkdown, exportHtml } = useNoteExport();
  // Both buttons wait together, as exporting is kept in the store and not per button. An empty
  // list disables them too, though the export fetches its own notes and does not use the loaded
  // ones.
  const isWaiting = useNotes(
    ({ listLoading, exporting, notes }) => listLoading || exporting || notes.length === 0,
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div role="group" aria-label="导出格式" className="flex gap-1">
      <Button
        kind="quiet"
        icon={<FileText size={14} />}
        disabled={isWaiting}
        onClick={exportMarkdown}
        className="flex-1"
      >
        {verb}Markdown
      </Button>
      <Button
        kind="quiet"
        icon={<CodeXml size={14} />}
        disabled={isWaiting}
        onClick={exportHtml}
        className="flex-1"
      >
        {verb}HTML
      </Button>
    </div>
  );
}
