/*
 * Puts the repeat choice in a labelled row that `RepeatFields` and `SchedulePopover` share; it
 * keeps no state, as the value and its handler come from the caller.
 */
import type { RepeatRule } from "common/tasks";
import { Repeat } from "lucide-react";
import { ChoiceField } from "@/core/ui";
import { REPEAT_OPTIONS } from "../../rules/options";
import { FieldRow } from "../fields/FieldRow";

interface RepeatRowProps {
  value: RepeatRule;
  disabled?: boolean;
  onChange(rule: RepeatRule): void;
}

/**
 * The props are spread last, so a `label` or `options` added to them would replace the ones given
 * here.
 */
export const RepeatRow = (props: RepeatRowProps) => (
  <FieldRow icon={Repeat} label="重复">
    <ChoiceField label="重复" options={REPEAT_OPTIONS} {...props} />
  </FieldRow>
);
