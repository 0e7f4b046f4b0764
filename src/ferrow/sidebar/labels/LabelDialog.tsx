/*
 * Asks for the name and colour of a label, new or existing. LabelDialog owns the values and lays
 * the unsaved changes over the label's own or the defaults; LabelForm just reports changed parts
 * and asks to submit. The caller's onSubmit does the saving: when it resolves, the changes are
 * dropped and the dialog closes, and when it rejects, both stay for another try.
 */
import type { LabelColor, MailLabel } from "common/webmail";
import { Command, CornerDownLeft } from "lucide-react";
import { type KeyboardEvent, type ReactElement, type SyntheticEvent, useId, useState } from "react";
import { isComposing } from "@/core/ui/composition";
import { SheetForm } from "@/core/ui/SheetForm";
import { labelColorPalette } from "../../core/data/labels";
import { useUnsaved } from "../../core/data/unsaved";
import { Button } from "../../core/kit/Button";
import { Input, Label } from "../../core/kit/controls";
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
  DialogTrigger,
} from "../../core/kit/dialog";
import { messages } from "../../locales";

export interface LabelFormValues {
  name: string;
  color: LabelColor;
}

/**
 * The colour a new label starts with. The form shows it as pressed only if the palette holds the
 * very same pair.
 */
const DEFAULT_COLOR: LabelColor = { backgroundColor: "#E2E2E2", textColor: "#000000" };

interface LabelFormProps {
  isNew: boolean;
  values: LabelFormValues;
  /**
   * Takes just the fields that changed; the owner merges them into the earlier changes.
   */
  onChange(part: Partial<LabelFormValues>): void;
  /**
   * Has to reject on failure, or the form would stay busy.
   */
  onSubmit(): Promise<void>;
}

function LabelForm({ isNew, values, onChange, onSubmit }: LabelFormProps) {
  const { name, color } = values;
  const nameId = useId();
  const [isSaving, setSaving] = useState(false);

  // Reached from the form's own submit and from the keyboard shortcut, hence the general event
  // type. Without preventDefault the browser would send the form itself.
  function submit(event: SyntheticEvent) {
    event.preventDefault();
    // Keeps a second Enter from saving twice while the first request is under way.
    if (isSaving) return;
    // Taken back only on failure. After a success the form is expected to go away with the dialog.
    setSaving(true);
    // The owner has told of the failure.
    onSubmit().catch(() => setSaving(false));
  }

  function onKeyDown(event: KeyboardEvent) {
    // Ctrl or Cmd with Enter submits from any field or button of the form, but not while an input
    // method is composing text.
    if (event.key !== "Enter" || !(event.ctrlKey || event.metaKey) || isComposing(event.nativeEvent)) return;
    // React events bubble through the component tree even out of a portal, so handlers around the
    // dialog would otherwise get this key too.
    event.stopPropagation();
    submit(event);
  }

  // A colour counts as pressed when background and text both match, so a label with a pair from
  // outside the palette shows none pressed.
  return (
    <SheetForm busy={isSaving} onSubmit={submit} onKeyDown={onKeyDown} className="flex flex-col gap-4">
      <div className="mail-form-item">
        <Label htmlFor={nameId}>{messages["common.labels.labelName"]()}</Label>
        <Input
          id={nameId}
          placeholder="Enter label name"
          autoComplete="off"
          value={name}
          onChange={({ target }) => onChange({ name: target.value })}
        />
      </div>
      <fieldset className="flex gap-3 max-md:gap-2">
        <legend className="mail-label mb-2">{messages["common.labels.color"]()}</legend>
        {labelColorPalette.map((pair, index) => (
          <button
            key={pair.backgroundColor}
            type="button"
            aria-label={`${messages["common.labels.color"]()} ${index + 1}`}
            aria-pressed={
              pair.backgroundColor === color.backgroundColor && pair.textColor === color.textColor
            }
            onClick={() => onChange({ color: pair })}
            style={{ backgroundColor: pair.backgroundColor, color: pair.textColor }}
            className="size-8 rounded-md border border-line-strong font-medium text-sm ring-accent ring-offset-raised transition aria-pressed:scale-110 aria-pressed:ring-2 aria-pressed:ring-offset-2 max-md:size-11"
          >
            A
          </button>
        ))}
      </fieldset>
      <DialogFooter>
        <DialogClose asChild>
          <Button variant="outline" size="sm">
            {messages["common.actions.cancel"]()}
          </Button>
        </DialogClose>
        <Button type="submit" size="sm" isLoading={isSaving}>
          {messages[isNew ? "common.labels.createLabel" : "common.actions.saveChanges"]()}
          <span aria-hidden className="flex opacity-70 *:size-3">
            <Command />
            <CornerDownLeft />
          </span>
        </Button>
      </DialogFooter>
    </SheetForm>
  );
}

interface LabelDialogProps {
  trigger?: ReactElement;
  /**
   * Shown below the title. For a new label it also tells its unsaved values from those of other
   * dialogs.
   */
  description?: string;
  /** Without it the dialog makes a new label. */
  editingLabel?: MailLabel;
  /** Given, the owner decides whether it is open. */
  open?: boolean;
  /**
   * Takes the place of the dialog's own state, so `open` must come with it: given alone, the
   * dialog would never open.
   */
  onOpenChange?(open: boolean): void;
  /** A rejection keeps the dialog open. */
  onSubmit(values: LabelFormValues): Promise<unknown>;
  onSuccess?(): void;
}

export function LabelDialog(props: LabelDialogProps) {
  const { trigger, description, editingLabel, open, onOpenChange, onSubmit, onSuccess } = props;
  const [isOpen, setOwnOpen] = useState(false);
  // The key is the label's id when editing, otherwise the description. Dialogs for new labels in
  // two accounts thus keep their entries apart as long as their descriptions differ.
  const [unsaved, setUnsaved] = useUnsaved<Partial<LabelFormValues>>(
    `label:${editingLabel?.id ?? description ?? ""}`,
  );
  // The unsaved part comes last and wins field by field: with { name: "Work" } the colour is still
  // the label's own or the default. A name that was emptied stays empty.
  const values: LabelFormValues = {
    name: editingLabel?.name ?? "",
    color: editingLabel?.color ?? DEFAULT_COLOR,
    ...unsaved,
  };

  // Every way of closing comes through here, cancelling included, and drops the changes. Opening
  // leaves them as they are.
  function setOpen(isOpen: boolean) {
    if (!isOpen) setUnsaved(undefined);
    (onOpenChange ?? setOwnOpen)(isOpen);
  }

  // The order matters: a rejection skips the closing, so what was typed is kept, and onSuccess
  // runs only after the dialog was told to close.
  async function submit() {
    await onSubmit(values);
    setOpen(false);
    onSuccess?.();
  }

  return (
    <Dialog open={open ?? isOpen} onOpenChange={setOpen}>
      {trigger && <DialogTrigger asChild>{trigger}</DialogTrigger>}
      <DialogContent>
        <DialogTitle>
          {messages[editingLabel ? "common.labels.editLabel" : "common.mail.createNewLabel"]()}
        </DialogTitle>
        <DialogDescription className="empty:hidden">{description}</DialogDescription>
        <LabelForm
          isNew={!editingLabel}
          values={values}
          onChange={(part) => setUnsaved({ ...unsaved, ...part })}
          onSubmit={submit}
        />
      </DialogContent>
    </Dialog>
  );
}
