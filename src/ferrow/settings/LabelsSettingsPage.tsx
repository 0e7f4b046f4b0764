/*
 * Lists the user's labels and lets them be created, edited and deleted. One dialog serves both
 * creating and editing, and the `dialog` state says whether it is open and for which label. `save`
 * and `remove` send the change to the server and report it in a toast. The list is not changed by
 * hand but fetched again, through the dialog's `onSuccess` after a save and directly after a
 * removal.
 */
import type { MailLabel } from "common/webmail";
import { Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { useLabels } from "../core/data/labels";
import { Button, IconButton } from "../core/kit/Button";
import { Skeleton } from "../core/kit/display";
import { Failed } from "../core/kit/states";
import { rpcClient } from "../core/rpc";
import { messages, textsUnder } from "../locales";
import { LabelDialog, type LabelFormValues } from "../sidebar/labels/LabelDialog";
import { SettingsEmptyState, SettingsGroup, SettingsSection } from "./settings-card";

const text = textsUnder("common.labels");

/**
 * The widths differ so that the bars look like names, and no width may occur twice because it is
 * also the key.
 */
const Placeholders = () => (
  <SettingsGroup aria-busy>
    {[96, 144, 80, 120].map((width) => (
      <div key={width} className="mail-settings-row h-11">
        <Skeleton className="size-3 rounded-full" />
        <Skeleton className="h-3.5" style={{ width }} />
      </div>
    ))}
  </SettingsGroup>
);

/**
 * The buttons are faded out only on wide screens with a fine pointer, until the row is hovered or
 * holds the focus. On touch screens, which have no hover, they stay visible. A label without a
 * colour shows just the bordered dot.
 */
const LabelRow = ({ label, onEdit, onDelete }: { label: MailLabel; onEdit(): void; onDelete(): void }) => (
  <li className="group mail-settings-row py-2 max-md:py-0">
    <span
      className="size-3 shrink-0 rounded-full border border-line-strong"
      style={{ backgroundColor: label.color?.backgroundColor }}
    />
    <span className="flex-1 truncate">{label.name}</span>
    <div className="flex gap-1 transition-opacity group-focus-within:opacity-100! group-hover:opacity-100! md:pointer-fine:opacity-0">
      <IconButton label={text("editLabel")} className="mail-settings-icon-button" onClick={onEdit}>
        <Pencil />
      </IconButton>
      <IconButton
        label={text("deleteLabel")}
        className="mail-settings-icon-button text-danger hover:bg-danger-soft"
        onClick={onDelete}
      >
        <Trash2 />
      </IconButton>
    </div>
  </li>
);

export function LabelsSettingsPage() {
  const { data, userLabels, error, refetch } = useLabels();
  // Undefined means closed, an empty object means open for a new label, and `editing` means open
  // for that label.
  const [dialog, setDialog] = useState<{ editing?: MailLabel }>();
  // As another device may have changed it since.
  const editingLabel = userLabels.find(({ id }) => id === dialog?.editing?.id) ?? dialog?.editing;

  function save(values: LabelFormValues) {
    // Taken from the dialog state and not from the list, so a label that has left the list during
    // editing is still sent as an update and not created anew.
    const id = dialog?.editing?.id;
    const saving: Promise<unknown> = id
      ? rpcClient.labels.update.mutate({ id, ...values })
      : rpcClient.labels.create.mutate(values);
    toast.promise(saving, {
      loading: text("savingLabel"),
      success: text("saveLabelSuccess"),
      error: ({ message }) => ({ message: text("failedToSavingLabel"), description: message }),
    });
    // The dialog gets the same promise as the toast, so a failure reaches it too.
    return saving;
  }

  const remove = ({ id }: MailLabel) =>
    toast.promise(rpcClient.labels.delete.mutate({ id }), {
      loading: text("deletingLabel"),
      success: text("deleteLabelSuccess"),
      error: ({ message }) => ({ message: text("failedToDeleteLabel"), description: message }),
      // Runs after a failure as well, so the list shows what the server holds either way.
      finally: () => void refetch(),
    });

  function body() {
    // An error takes the place of the list only if there is no data. When a later fetch fails, the
    // labels already loaded stay on screen.
    if (!data && error)
      return (
        <SettingsGroup>
          <Failed onRetry={refetch}>{error.message}</Failed>
        </SettingsGroup>
      );
    // Has to come before the check for an empty list, or a list still loading would be shown as
    // having no labels.
    if (!data) return <Placeholders />;
    if (userLabels.length === 0)
      return <SettingsEmptyState>{messages["common.mail.noLabelsAvailable"]()}</SettingsEmptyState>;
    return (
      <SettingsGroup role="list">
        {userLabels.map((label) => (
          <LabelRow
            key={label.id}
            label={label}
            onEdit={() => setDialog({ editing: label })}
            onDelete={() => remove(label)}
          />
        ))}
      </SettingsGroup>
    );
  }

  // Opening through the trigger sets an empty object, so the label edited last is not carried over
  // into a new one.
  return (
    <SettingsSection
      title={messages["pages.settings.labels.title"]()}
      description={messages["pages.settings.labels.description"]()}
      action={
        <LabelDialog
          open={dialog !== undefined}
          onOpenChange={(isOpen) => setDialog(isOpen ? {} : undefined)}
          editingLabel={editingLabel}
          onSubmit={save}
          onSuccess={refetch}
          trigger={
            <Button size="xs">
              <Plus />
              {messages["common.mail.createNewLabel"]()}
            </Button>
          }
        />
      }
    >
      {body()}
    </SettingsSection>
  );
}
