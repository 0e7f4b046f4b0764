/*
 * Shows the built-in templates and then the personal ones, each with a button that puts it into
 * the current draft and one that makes it the daily template. All work is done by the store: the
 * panel only passes templates on and reads `personalTemplates` back, so a note saved as a template
 * appears here once the store has set the new list.
 */
import { Plus } from "lucide-react";
import { useEffect } from "react";
import { Button } from "@/core/ui";
import { NoteSidePanel } from "../NoteSidePanel";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";
import { BUILT_IN_CLOUD_TEMPLATES } from "./built-in-templates";

export function CloudNoteTemplatePanel() {
  const store = useCloudNotesStore();
  const personal = useCloudNotes((state) => state.personalTemplates);
  // `void` keeps the promise from being taken for the effect's cleanup. A failed load is swallowed
  // in the store and leaves the list as it was.
  useEffect(() => void store.loadTemplates(), [store]);
  return (
    <NoteSidePanel
      title="笔记模板"
      close={() => store.setState({ templatesOpen: false })}
      tools={
        <Button className="flex-1" icon={<Plus size={14} />} onClick={store.saveNoteAsTemplate}>
          将当前笔记保存为模板
        </Button>
      }
    >
      <ul className="flex flex-col gap-2 px-2">
        {[...BUILT_IN_CLOUD_TEMPLATES, ...personal].map((template) => (
          <li key={template.id} className="rounded-lg border border-line p-1">
            <button
              type="button"
              className="block w-full rounded-md p-2 text-left hover:bg-hover active:bg-pressed"
              onClick={() => store.applyCloudTemplate(template)}
            >
              <span className="block truncate font-medium">{template.name}</span>
              <span className="mt-1 line-clamp-2 whitespace-pre-wrap break-all text-muted text-sm">
                {template.content.slice(0, 200)}
              </span>
            </button>
            <Button kind="quiet" size="sm" onClick={() => store.setDailyTemplate(template)}>
              设为每日模板
            </Button>
          </li>
        ))}
      </ul>
    </NoteSidePanel>
  );
}
