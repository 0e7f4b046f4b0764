/*
 * Lets the user choose between the default labels and a list of their own, and edit that list. The
 * unsaved edit is kept apart from the stored list, and each render moves it onto whatever is
 * stored now, so changes from another device come in while the user types. Saving checks the edit,
 * sends it through `useAiSettings`, and then drops the edit or carries on from what was sent.
 * Where both sides changed the same field, the save is refused until the user has chosen.
 */
import { maxAiLabels } from "common/webmail-settings";
import { useState } from "react";
import { toast } from "sonner";
import { useUnsaved } from "../../core/data/unsaved";
import { Button } from "../../core/kit/Button";
import { ChangedElsewhere } from "../../core/kit/ChangedElsewhere";
import { Description, SettingsSectionHeader } from "../settings-card";
import { AutoLabelRows } from "./AutoLabelRows";
import {
  afterSave,
  editOf,
  isDirty,
  keepOwn,
  type LabelEdit,
  type LabelSource,
  labelsToStore,
  moveOnto,
  NAME_MISSING,
  takeTheirs,
} from "./auto-label-rules";
import { EditorFooter } from "./EditorFooter";
import { useAiSettings } from "./useAiSettings";

/**
 * The values are those of `LabelSource`. "learned" is stored as no list at all, "custom" as the
 * rows.
 */
const SOURCES = [
  ["learned", "Ferrow 默认标签", "使用 Ferrow 默认的标签名称和适用说明。"],
  ["custom", "自定义标签", "只使用下面的标签，首次使用时自动创建。"],
] as const;

const SourceChoice = ({ source, onChange }: { source: LabelSource; onChange(source: LabelSource): void }) => (
  <div role="radiogroup" aria-label="Label source" className="grid gap-3 sm:grid-cols-2">
    {SOURCES.map(([value, title, description]) => (
      <label
        key={value}
        className="mail-settings-card mail-settings-row cursor-pointer items-start transition-colors hover:border-line-strong has-checked:border-accent has-checked:bg-accent-soft"
      >
        <input
          type="radio"
          id={`ai-labels-${value}`}
          name="ai-labels"
          checked={source === value}
          onChange={() => onChange(value)}
          className="mt-0.5 size-4 shrink-0 accent-accent"
        />
        <span>
          <span className="mail-settings-title mb-0.5">{title}</span>
          <span className="block text-muted text-sm">{description}</span>
        </span>
      </label>
    ))}
  </div>
);

export function AutoLabelsEditor() {
  const { settings, stored, save, isSaving } = useAiSettings();
  const [unsaved, setEdit] = useUnsaved<LabelEdit>("auto-labels");
  // The moved edit is computed and not written back; it enters the unsaved state with the user's
  // next change. With no edit the rows come from the stored list, or from the defaults if there is
  // none, so a first custom list starts out filled.
  const edit = unsaved ? moveOnto(unsaved, stored.labels) : editOf(stored.labels);
  const isEdited = isDirty(edit, stored.labels);
  const [asksForNames, setAsksForNames] = useState(false);

  async function saveLabels() {
    // A first check of what is on screen, which needs no request. A missing name is told beside
    // its row, any other problem in a toast.
    const { labels, problem } = labelsToStore(edit);
    setAsksForNames(problem === NAME_MISSING);
    if (problem === NAME_MISSING) return;
    if (problem) return toast.error(problem);
    // The list may have changed since the last render, so the edit is moved onto the one read for
    // this save. Say another device changed a description from A to B while C was typed here:
    // `theirs` is then filled, `labelsToStore` gives a problem, and the throw makes `save` show it
    // and return false.
    const isSaved = await save((fresh) => {
      const merged = labelsToStore(moveOnto(edit, fresh.labels));
      if (merged.problem) throw new Error(merged.problem);
      return { labels: merged.labels };
    });
    if (!isSaved) return;
    // `unsaved` is the edit as it was at the click. If it is still the same, nothing was typed
    // since and it can go. Otherwise the later typing stays, based on `labels`, the list that was
    // sent, so that rows merged in from another device still count as new to it.
    setEdit((now) => (now === unsaved || !now ? undefined : afterSave(now, edit, labels)));
    toast.success(labels ? "Auto-label list saved" : "自动标签将使用 Ferrow 默认标签");
  }

  // Choosing a source changes `source` alone. The rows stay in the edit, so going to the defaults
  // and back before a save brings back the same list.
  return (
    <>
      {!settings.autoLabels && (
        <div className="mail-settings-card mail-settings-row">
          <Description className="flex-1">
            Auto labels are turned off. Your list is kept for when you turn them back on.
          </Description>
          <Button variant="outline" size="xs" onClick={() => save({ autoLabels: true })}>
            Turn on
          </Button>
        </div>
      )}
      <SettingsSectionHeader title="Label source" description="Decide where auto labels come from." />
      <SourceChoice source={edit.source} onChange={(source) => setEdit({ ...edit, source })} />
      {edit.source === "custom" && (
        <>
          <SettingsSectionHeader
            title="Labels"
            description="Describe when each label applies. Ferrow uses the description to decide."
            action={
              <Description className="tabular-nums">{`${edit.rows.length} / ${maxAiLabels}`}</Description>
            }
            className="mt-2"
          />
          <AutoLabelRows
            rows={edit.rows}
            asksForNames={asksForNames}
            onChange={(rows) => setEdit({ ...edit, rows })}
          />
          {Boolean(edit.theirs?.length) && !isSaving && (
            <ChangedElsewhere
              theirs={edit.theirs?.map(({ name, usecase }) => `${name}: ${usecase}`).join("\n") ?? ""}
              onKeepOwn={() => setEdit(keepOwn(edit))}
              onTakeTheirs={() => setEdit(takeTheirs(edit))}
            />
          )}
        </>
      )}
      <EditorFooter
        isEdited={isEdited}
        isSaving={isSaving}
        saveText="Save changes"
        onDiscard={() => {
          // Otherwise the next edit could show a complaint about names before any save was tried.
          setAsksForNames(false);
          setEdit(undefined);
        }}
        onSave={saveLabels}
      />
    </>
  );
}
