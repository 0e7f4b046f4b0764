/*
 * Reads the scope of an edit from the task's scope store and writes the pick back there, apart
 * from the draft's form. `decideScope` runs when the field opens and again when a pick is made.
 */
import type { LucideIcon } from "lucide-react";
import { useStore } from "zustand";
import { ChoiceField } from "@/core/ui";
import { FieldRow } from "../fields/FieldRow";
import { useOpenTask } from "../panel/OpenTaskContext";

const SCOPES = [
  { value: "single", label: "仅本次（后续保持原计划）" },
  { value: "series", label: "整个系列（影响后续任务）" },
] as const;

/** Whether the edits that follow are for this occurrence alone or for the later ones too. */
export function RepeatScope({ icon }: { icon?: LucideIcon }) {
  const { scope: store, decideScope } = useOpenTask().task;
  // Selects one field, so other changes in that store do not render this row again.
  const scope = useStore(store, ({ repeatScope }) => repeatScope);
  return (
    <FieldRow icon={icon} label="修改范围">
      <ChoiceField
        label="修改范围"
        value={scope}
        options={SCOPES}
        onOpen={decideScope}
        onChange={(repeatScope) => {
          // Comes before the write, so the picked scope is what the store holds in the end.
          decideScope();
          store.setState({ repeatScope });
        }}
      />
    </FieldRow>
  );
}
