import { ANNIVERSARY_CATEGORIES, type Anniversary } from "common/anniversaries";
import { toLocalDateText } from "common/days";
import { Bell, Check } from "lucide-react";
import { useState } from "react";
import { changedFields, isSame } from "@/core/keep-known";
import { useFormGuard } from "@/core/saving";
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
import { AnniversaryDateFields } from "./AnniversaryDateFields";
import { type AnniversaryDraft, DATE_FIELDS, newDraft } from "./draft";
import { REMINDER_DAY_OPTIONS } from "./labels";

interface EditorProps {
  /** None for a new one. */
  record?: Anniversary;
  isBusy: boolean;
  close(): void;
  /** Gets all of a new one, and of another what was changed. */
  save(fields: Partial<AnniversaryDraft>): void;
}

const CATEGORIES = ANNIVERSARY_CATEGORIES.map(({ key, emoji, label }) => ({
  value: key,
  label: `${emoji} ${label}`,
}));

export function AnniversaryEditor({ record, isBusy, close, save }: EditorProps) {
  const [opened] = useState(() => record ?? newDraft(toLocalDateText(new Date())));
  const [draft, setDraft] = useState(opened);
  const guard = useFormGuard(!isSame(draft, opened), "纪念日尚未保存，确定放弃修改吗？");
  const mayClose = () => !isBusy && guard.mayClose() && close();
  const change = (fields: Partial<AnniversaryDraft>) => setDraft((last) => ({ ...last, ...fields }));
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
          save(record ? changedFields(opened, draft, DATE_FIELDS) : draft);
        }}
      >
        <p className="-mt-1.5 text-faint text-sm">珍藏每一个重要日子</p>
        <Field label="纪念日名称">
          {(ids) => (
            <TextInput
              {...ids}
              required
              maxLength={100}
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
        >
          {(ids) => (
            <TextArea
              {...ids}
              rows={3}
              maxLength={2000}
              placeholder="写下这个日子的故事，或想提前准备的事…"
              value={draft.note}
              onChange={({ target }) => change({ note: target.value })}
            />
          )}
        </Field>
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
