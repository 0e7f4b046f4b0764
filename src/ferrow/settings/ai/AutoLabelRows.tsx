/*
 * Draws the label list as editable rows, with buttons to add, remove and reset. The rows belong to
 * the parent: every action here builds a new array and hands it to `onChange`, and nothing is
 * stored from here. The one piece of state kept is the id of the row added last, which serves to
 * put the focus into it.
 */
import { aiLabelLimits, maxAiLabels } from "common/webmail-settings";
import { Plus, RotateCcw, Trash2 } from "lucide-react";
import { useState } from "react";
import { GrowingTextArea } from "@/core/ui/GrowingTextArea";
import { Button, IconButton } from "../../core/kit/Button";
import { Input } from "../../core/kit/controls";
import { SettingsGroup } from "../settings-card";
import { defaultRows, type LabelRow, lacksName, NAME_MISSING, newRow } from "./auto-label-rules";

/**
 * Shared by the heading and the rows, so that their columns line up. On a narrow screen there are
 * two columns, and the description moves to a line of its own below the name and the remove
 * button.
 */
const COLUMNS = "grid-cols-[1fr_auto] gap-2 px-3 py-2 sm:grid-cols-[10rem_1fr_auto]";

/**
 * Used as a ref, so React calls it with the element when the complaint appears and with null when
 * it goes. It stands outside the component to stay the same function: one made in each render
 * would scroll again at every key typed.
 */
const bringIntoView = (complaint: HTMLElement | null) => void complaint?.scrollIntoView({ block: "nearest" });

interface AutoLabelRowsProps {
  rows: LabelRow[];
  /** After a save that was refused for them. */
  asksForNames: boolean;
  onChange(rows: LabelRow[]): void;
}

export function AutoLabelRows({ rows, asksForNames, onChange }: AutoLabelRowsProps) {
  // Typing a name changes `name` and leaves `id` alone. That is how `moveOnto` still finds the
  // stored rule a renamed row came from.
  const change = (id: string, part: Partial<LabelRow>) =>
    onChange(rows.map((row) => (row.id === id ? { ...row, ...part } : row)));

  // `autoFocus` acts only when an input is mounted, so this id need not be cleared after the row
  // has had its focus.
  const [added, setAdded] = useState<string>();

  return (
    <SettingsGroup>
      <div className={`hidden text-faint text-xs sm:grid ${COLUMNS}`}>
        <span>Name</span>
        <span>When to apply</span>
        <span className="sr-only">Actions</span>
      </div>
      {rows.length === 0 && (
        <p className="px-4 py-8 text-center text-muted text-sm">No labels yet. Add one to get started.</p>
      )}
      {rows.map((row, index) => {
        const { id, name, usecase } = row;
        // A row with a description but no name is marked; a wholly blank one is not, since
        // `labelsToStore` drops it. The mark goes as soon as a name is typed, even while
        // `asksForNames` still holds.
        const isNameMissing = asksForNames && lacksName(row);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a save gives a row another id, and must not take the focus
          <div key={index} className={`grid items-start ${COLUMNS}`}>
            <Input
              autoFocus={id === added}
              aria-label="Label name"
              aria-invalid={isNameMissing}
              placeholder="Label"
              maxLength={aiLabelLimits.name}
              className="h-8"
              value={name}
              onChange={({ target }) => change(id, { name: target.value })}
            />
            <GrowingTextArea
              aria-label="When to apply"
              placeholder="When should this label be applied?"
              maxLength={aiLabelLimits.usecase}
              boxClassName="min-w-0 max-sm:order-1 max-sm:col-span-2"
              className="kit-field mail-text-area min-h-8 py-1"
              value={usecase}
              onChange={({ target }) => change(id, { usecase: target.value })}
            />
            <IconButton
              label={`Remove ${name || "label"}`}
              className="mail-settings-icon-button hover:bg-danger-soft hover:text-danger md:mt-0.5"
              onClick={() => onChange(rows.filter((row) => row.id !== id))}
            >
              <Trash2 />
            </IconButton>
            {isNameMissing && (
              <p role="alert" ref={bringIntoView} className="order-1 col-span-full text-danger text-sm">
                {NAME_MISSING}
              </p>
            )}
          </div>
        );
      })}
      <div className="flex justify-between px-3 py-2">
        <Button
          variant="outline"
          size="xs"
          disabled={rows.length >= maxAiLabels}
          onClick={() => {
            // The row is made here and not by the parent, so its id is known in time: both updates
            // land in one render, and the new input mounts with the focus. Blank rows count
            // towards the limit that disables this button.
            const row = newRow();
            setAdded(row.id);
            onChange([...rows, row]);
          }}
        >
          <Plus /> Add label
        </Button>
        <Button variant="ghost" size="xs" onClick={() => onChange(defaultRows())}>
          <RotateCcw /> Reset to defaults
        </Button>
      </div>
    </SettingsGroup>
  );
}
