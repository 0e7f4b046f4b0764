/*
 * Saves the current mail as a template and applies saved ones to it. The menu opens a dialog for
 * the name, or a submenu in which templates can be searched, applied and deleted. Saving reads the
 * mail from the composer's store at the moment of submitting; applying writes subject and
 * recipients through the composer and the text through the editor. Much of the rest keeps keys and
 * focus where they belong, since a search field inside a menu competes with the menu's own
 * keyboard handling.
 */
import type { Editor } from "@tiptap/react";
import { newId } from "common/new-id";
import type { EmailTemplate } from "common/webmail";
import { FileText, Save, Trash2 } from "lucide-react";
import { type KeyboardEvent, useDeferredValue, useState } from "react";
import { toast } from "sonner";
import { isComposing } from "@/core/ui/composition";
import { SheetForm } from "@/core/ui/SheetForm";
import { useIsMobile } from "@/core/ui/viewport";
import { useUnsaved } from "../../core/data/unsaved";
import { Button } from "../../core/kit/Button";
import { Input } from "../../core/kit/controls";
import { Dialog, DialogClose, DialogContent, DialogFooter, DialogTitle } from "../../core/kit/dialog";
import { unlessComposing } from "../../core/kit/layers";
import { DropdownMenu } from "../../core/kit/menus";
import { readMailHtml } from "../editor/mail-html";
import { RECIPIENT_FIELDS } from "../rules/recipients";
import { isBusy } from "../state/composer-state";
import { useComposer, useComposerState } from "../state/context";
import { useTemplates } from "./useTemplates";

function SaveTemplateDialog({ editor, onClose }: { editor: Editor; onClose(): void }) {
  // The store is read on submit rather than subscribed to, so the dialog does not render again for
  // changes to the mail.
  const { store } = useComposer();
  const { save } = useTemplates();
  // The name is held outside this component's own state, under "template", and starts as an empty
  // string when nothing is kept.
  const [{ name } = { name: "" }, setUnsaved] = useUnsaved<{ name: string }>("template");
  const [isSaving, setSaving] = useState(false);
  /** A save without an answer may have made the template: the next one goes under the same key. */
  const [key] = useState(newId);

  // Cancelling and a successful save both end here, and both clear the kept name, so the next
  // template starts without one.
  function close() {
    setUnsaved(undefined);
    onClose();
  }

  async function submit() {
    // A name of blanks counts as none; the dialog stays open and nothing is sent.
    if (!name.trim()) return void toast.error("Please provide a name");
    const { subject, body, to, cc, bcc } = store.getState();
    // An empty list is sent as undefined, so the template has no such field and `apply` later
    // leaves those recipients alone.
    const kept = (list: string[]) => (list.length > 0 ? list : undefined);
    setSaving(true);
    const template = {
      name: name.trim(),
      subject,
      body: body.html(),
      to: kept(to),
      cc: kept(cc),
      bcc: kept(bcc),
      key,
    };
    // `save` reports its own errors and returns false instead of throwing. The dialog then stays
    // open with its name and key for another try, and the line below makes the button usable
    // again.
    if (await save(template)) close();
    setSaving(false);
  }

  return (
    <Dialog open onOpenChange={close}>
      <DialogContent
        aria-describedby={undefined}
        // The menu that opened it is gone, and with the focus nowhere letters would act on the list of mails.
        onCloseAutoFocus={() => editor.isDestroyed || editor.view.focus()}
      >
        <DialogTitle>Save as Template</DialogTitle>
        <SheetForm
          busy={isSaving}
          className="contents"
          onSubmit={(event) => {
            // Keeps the browser from submitting the form itself, which would load the page anew.
            event.preventDefault();
            submit();
          }}
        >
          <Input
            placeholder="Template name"
            value={name}
            onChange={({ target }) => setUnsaved({ name: target.value })}
          />
          <DialogFooter>
            <DialogClose asChild>
              <Button variant="outline" size="sm">
                Cancel
              </Button>
            </DialogClose>
            <Button type="submit" size="sm" disabled={isSaving}>
              Save
            </Button>
          </DialogFooter>
        </SheetForm>
      </DialogContent>
    </Dialog>
  );
}

/** The menu would take the letters for its own search. */
function keepKeys(event: KeyboardEvent<HTMLInputElement>) {
  // Escape is let through to close the menu, but not while an input method is composing, where it
  // only cancels the unfinished word.
  if (event.key === "Escape" && !isComposing(event)) return;
  event.stopPropagation();
  // During composition the arrow belongs to the input method's list of candidates.
  if (event.key !== "ArrowDown" || isComposing(event)) return;
  // Relies on the list being the input's next sibling. Goes to the first template; if the search
  // found none, the focus stays in the field.
  event.currentTarget.nextElementSibling?.querySelector<HTMLElement>("[role=menuitem]")?.focus();
}

/** After the menu has placed the focus. */
const focusSoon = (input: HTMLInputElement | null) => void setTimeout(() => input?.focus());

function TemplateList({ onApply }: { onApply(template: EmailTemplate): void }) {
  const { templates, askToDelete } = useTemplates();
  const [search, setSearch] = useState("");
  // Deferred, so that typing stays quick while a long list is filtered. " Offer " becomes "offer"
  // and finds "Spring offer"; an empty search is contained in every name and so shows them all.
  const wanted = useDeferredValue(search).trim().toLowerCase();
  const found = templates.filter(({ name }) => name.toLowerCase().includes(wanted));
  return (
    <>
      <Input
        ref={focusSoon}
        placeholder="Search..."
        className="mb-1 h-8"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
        onKeyDown={keepKeys}
      />
      <div className="h-30 overflow-y-auto">
        {found.map((template) => (
          <div key={template.id} className="flex">
            <DropdownMenu.Item className="min-w-0 flex-1" onSelect={() => onApply(template)}>
              <span className="truncate">{template.name}</span>
            </DropdownMenu.Item>
            <DropdownMenu.Item aria-label={`Delete ${template.name}`} onSelect={() => askToDelete(template)}>
              <Trash2 />
            </DropdownMenu.Item>
          </div>
        ))}
        {found.length === 0 && <p className="p-2 text-faint text-sm">No templates</p>}
      </div>
    </>
  );
}

export function TemplatesMenu({ editor }: { editor: Editor }) {
  const { store, edit, setRecipients } = useComposer();
  const hasTemplates = useTemplates().templates.length > 0;
  // The dialog is rendered beside the menu, not in it, so it survives when choosing the item
  // closes the menu.
  const [isNaming, setNaming] = useState(false);
  const isMobile = useIsMobile();

  function apply(template: EmailTemplate) {
    // Only a template with a body can overwrite text, so one with just a subject or recipients is
    // applied without asking.
    const replacesText = template.body && !store.getState().body.isBlank;
    // Comes before the first change: whoever declines keeps subject and recipients too, not only
    // the text.
    if (replacesText && !window.confirm("Replace what you have written with this template?")) return;
    // Parts that the template lacks leave the mail as it is: one without a subject does not clear
    // the subject already written.
    if (template.subject) edit({ subject: template.subject });
    if (template.body) editor.commands.setContent(readMailHtml(template.body));
    for (const field of RECIPIENT_FIELDS) if (template[field]) setRecipients(field, template[field]);
  }

  return (
    <>
      <DropdownMenu.Root>
        <DropdownMenu.Trigger asChild>
          <Button variant="ghost" size="xs" disabled={useComposerState(isBusy)}>
            <FileText />
            <span className="@max-xl:sr-only">Templates</span>
          </Button>
        </DropdownMenu.Trigger>
        <DropdownMenu.Content align="start" side="top">
          <DropdownMenu.Item onSelect={() => setNaming(true)}>
            <Save />
            Save current as template
          </DropdownMenu.Item>
          {hasTemplates && (
            <DropdownMenu.Sub>
              <DropdownMenu.SubTrigger>
                <FileText />
                Use template
              </DropdownMenu.SubTrigger>
              {/* A phone has no room beside the menu. */}
              <DropdownMenu.SubContent
                className="w-60"
                sideOffset={isMobile ? -200 : 4}
                onEscapeKeyDown={unlessComposing()}
              >
                <TemplateList onApply={apply} />
              </DropdownMenu.SubContent>
            </DropdownMenu.Sub>
          )}
        </DropdownMenu.Content>
      </DropdownMenu.Root>
      {isNaming && <SaveTemplateDialog editor={editor} onClose={() => setNaming(false)} />}
    </>
  );
}
