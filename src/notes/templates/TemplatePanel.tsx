/*
 * Lists the built-in and personal templates as buttons and offers a field that stores the draft
 * under a name. The template name, the saving flag and the personal list live in the notes store,
 * while useTemplates does the inserting, saving and deleting. Clicking a template changes the
 * draft and closes the panel through that same store.
 */
import { X } from "lucide-react";
import { Button, isComposing, TextInput } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";
import { BUILTIN_NOTE_TEMPLATES } from "./builtin-templates";
import { useTemplates } from "./useTemplates";

/** Ready texts for the composer, and a place to keep its draft as another one. */
export default function TemplatePanel() {
  const { insertTemplate, saveTemplateFromDraft, deleteTemplate } = useTemplates();
  const { setState } = useNotesStore();
  const personal = useNotes((state) => state.personalTemplates);
  // One flag covers saving and deleting, so a running save also disables the delete buttons.
  const isSaving = useNotes((state) => state.savingTemplates);
  // Selects a yes or no instead of the text, as the panel needs to know no more about the draft
  // than whether it is blank.
  const isDraftEmpty = useNotes((state) => state.draft.trim() === "");
  const name = useNotes((state) => state.templateName);
  const setName = (templateName: string) => setState({ templateName });

  // Clears the name only once the template is stored. After a refusal or a failed request the
  // typed name stays for another try.
  async function save() {
    if (await saveTemplateFromDraft(name)) setName("");
  }

  return (
    <section aria-label="模板" className="mt-2 shrink-0 border-line border-t pt-2.5 md:order-last">
      <p className="text-faint text-xs">模板：点击插入到当前草稿</p>
      <div className="mt-2 flex max-h-36 flex-wrap gap-1.5 overflow-y-auto">
        {[...BUILTIN_NOTE_TEMPLATES, ...personal].map((template) => (
          <span key={template.id} className="flex max-w-full rounded-md bg-hover text-sm">
            <button
              type="button"
              onClick={() => insertTemplate(template)}
              className="h-7 min-w-0 truncate rounded-md px-2.5 transition-colors hover:bg-accent-soft hover:text-accent max-md:h-11 max-md:px-3.5"
            >
              {template.name}
            </button>
            {personal.includes(template) && (
              <button
                type="button"
                aria-label={`删除模板 ${template.name}`}
                disabled={isSaving}
                onClick={() => deleteTemplate(template)}
                className="flex w-6 shrink-0 items-center justify-center rounded-md text-faint transition-colors hover:bg-danger-soft hover:text-danger max-md:w-11"
              >
                <X size={12} />
              </button>
            )}
          </span>
        ))}
      </div>
      <div className="mt-2.5 flex gap-2 max-md:mb-1">
        <TextInput
          aria-label="模板名称"
          placeholder="将当前草稿保存为模板…"
          maxLength={32}
          value={name}
          onChange={(event) => setName(event.target.value)}
          onKeyDown={(event) => {
            // Enter also confirms a candidate in an input method, as when typing Chinese. Without
            // the isComposing check that key press would save a half-typed name.
            if (event.key === "Enter" && !isComposing(event)) save();
          }}
        />
        <Button busy={isSaving} disabled={isDraftEmpty} onClick={save}>
          保存模板
        </Button>
      </div>
    </section>
  );
}
