import { maxAiLabels } from "common/webmail-settings";
import { Plus, RotateCcw, Trash2 } from "lucide-react";
import { Button, IconButton } from "../../core/kit/Button";
import { Input, Textarea } from "../../core/kit/controls";
import { SettingsGroup } from "../settings-card";
import { defaultRows, type LabelRow, newRow } from "./auto-label-rules";

const COLUMNS = "grid-cols-[1fr_auto] gap-2 px-3 py-2 sm:grid-cols-[10rem_1fr_auto]";

export function AutoLabelRows({ rows, onChange }: { rows: LabelRow[]; onChange(rows: LabelRow[]): void }) {
  const change = (id: string, part: Partial<LabelRow>) =>
    onChange(rows.map((row) => (row.id === id ? { ...row, ...part } : row)));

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
      {rows.map(({ id, name, usecase }) => (
        <div key={id} className={`grid items-start ${COLUMNS}`}>
          <Input
            aria-label="Label name"
            placeholder="Label"
            maxLength={60}
            className="h-8"
            value={name}
            onChange={({ target }) => change(id, { name: target.value })}
          />
          <Textarea
            aria-label="When to apply"
            placeholder="When should this label be applied?"
            rows={1}
            maxLength={300}
            className="field-sizing-content min-h-8 min-w-0 resize-none py-1 max-sm:order-1 max-sm:col-span-2"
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
        </div>
      ))}
      <div className="flex justify-between px-3 py-2">
        <Button
          variant="outline"
          size="xs"
          disabled={rows.length >= maxAiLabels}
          onClick={() => onChange([...rows, newRow()])}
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
