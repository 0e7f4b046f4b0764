import { ANNIVERSARY_CATEGORIES, ANNIVERSARY_LIMITS, type Anniversary } from "common/anniversaries";
import { toLocalDateText } from "common/days";
import { Bell, Check } from "lucide-react";
import { useState } from "react";
import { anniversariesApi } from "@/core/api";
import { changedFields } from "@/core/keep-known";
import { ChangedElsewhere } from "@/core/saving/ChangedElsewhere";
import type { FieldNames } from "@/core/saving/edits";
import { useKeptForm } from "@/core/saving/useKeptForm";
import {
  Button,
  Checkbox,
  Field,
  MobileSheet,
  Select,
  SheetActions,
  SheetForm,
  TextArea,
  TextInput,
} from "@/core/ui";
import { Choices } from "../Choices";
import { tooLongText } from "../tooLongText";
import { AnniversaryDateFields } from "./AnniversaryDateFields";
import { type AnniversaryDraft, DATE_FIELDS, newDraft } from "./draft";
import { REMINDER_DAY_OPTIONS } from "./labels";
import { readAnniversary } from "./useAnniversaries";

interface EditorProps {
  /** None for a new one. */
  record?: Anniversary;
  isBusy: boolean;
  close(): void;
  /** Runs what stores the record, and closes the editor after it. */
  save(work: () => Promise<Anniversary>): void;
}

const FIELD_NAMES: FieldNames<AnniversaryDraft> = {
  title: "纪念日名称",
  date: "日期",
  calendar_type: "日期",
  lunar_year: "日期",
  lunar_month: "日期",
  lunar_day: "日期",
  lunar_is_leap: "日期",
  category: null,
  repeat_yearly: null,
  reminder_days: null,
  pinned: null,
  note: "备注",
};

const CATEGORIES = ANNIVERSARY_CATEGORIES.map(({ key, emoji, label }) => ({
  value: key,
  label: `${emoji} ${label}`,
}));

export function AnniversaryEditor({ record, isBusy, close, save }: EditorProps) {
  const [blank] = useState(() => newDraft(toLocalDateText(new Date())));
  const kept = useKeptForm({
    place: `anniversary:${record?.id ?? "new"}`,
    record,
    formOf: (known): AnniversaryDraft => known ?? blank,
    read: record && (() => readAnniversary(record.id)),
    fieldNames: FIELD_NAMES,
    keepsRecord: true,
    question: "纪念日尚未保存，确定放弃修改吗？",
  });
  const { form: draft, change } = kept;
  const create = (draft: AnniversaryDraft, _: unknown, key: string) => anniversariesApi.create(draft, key);
  const mayClose = () => !isBusy && kept.mayClose() && close();
  const repeats = draft.repeat_yearly === 1;
  return (
    <MobileSheet
      title={record ? "编辑纪念日" : "新建纪念日"}
      closeLabel="关闭"
      busy={isBusy}
      onClose={mayClose}
      focusInput
      bottomSheet
      desktopDialog
    >
      <SheetForm
        busy={isBusy}
        className="flex flex-col gap-3"
        onSubmit={(event) => {
          event.preventDefault();
          save(() =>
            kept.save(
              (draft, newest, key) =>
                newest
                  ? anniversariesApi.update(newest.id, {
                      ...changedFields<AnniversaryDraft>(newest, draft, DATE_FIELDS),
                      expected_revision: newest.revision,
                    })
                  : create(draft, newest, key),
              create,
            ),
          );
        }}
      >
        <p className="-mt-1.5 text-faint text-sm">珍藏每一个重要日子</p>
        <Field label="纪念日名称">
          {(ids) => (
            <TextInput
              {...ids}
              required
              maxLength={ANNIVERSARY_LIMITS.title}
              placeholder="例如：妈妈的生日、我们的纪念日"
              value={draft.title}
              onChange={({ target }) => change({ title: target.value })}
            />
          )}
        </Field>
        <AnniversaryDateFields draft={draft} change={change} />
        <Choices
          label="分类"
          options={CATEGORIES}
          value={draft.category}
          onChange={(category) => change({ category })}
        />
        <div className="flex gap-6">
          <Checkbox checked={repeats} onChange={(on) => change({ repeat_yearly: on ? 1 : 0 })}>
            每年重复
          </Checkbox>
          <Checkbox checked={draft.pinned === 1} onChange={(on) => change({ pinned: on ? 1 : 0 })}>
            置顶珍藏
          </Checkbox>
        </div>
        {repeats && draft.calendar_type === "solar" && draft.date.endsWith("-02-29") && (
          <p className="text-faint text-xs">2 月 29 日在非闰年按 2 月 28 日纪念。</p>
        )}
        <Field
          label={
            <span className="flex items-center gap-1">
              <Bell size={13} />
              提前提醒
            </span>
          }
          hint="在提醒日至纪念日之间，打开应用会收到提醒。确认后本次不再提醒。"
        >
          {(ids) => (
            <Select
              {...ids}
              value={draft.reminder_days}
              onChange={({ target }) =>
                change({ reminder_days: Number(target.value) as Anniversary["reminder_days"] })
              }
            >
              {REMINDER_DAY_OPTIONS.map(({ value, label }) => (
                <option key={value} value={value}>
                  {label}
                </option>
              ))}
            </Select>
          )}
        </Field>
        <Field
          label={
            <>
              备注 <span className="font-normal text-faint">选填</span>
            </>
          }
          error={tooLongText("备注", draft.note, ANNIVERSARY_LIMITS.note)}
        >
          {(ids) => (
            <TextArea
              {...ids}
              rows={3}
              placeholder="写下这个日子的故事，或想提前准备的事…"
              value={draft.note}
              onChange={({ target }) => change({ note: target.value })}
            />
          )}
        </Field>
        <ChangedElsewhere form={kept} />
        <SheetActions>
          <Button disabled={isBusy} onClick={mayClose}>
            取消
          </Button>
          <Button
            type="submit"
            kind="primary"
            icon={<Check size={14} />}
            busy={isBusy}
            disabled={!draft.title.trim()}
          >
            保存纪念日
          </Button>
        </SheetActions>
      </SheetForm>
    </MobileSheet>
  );
}
