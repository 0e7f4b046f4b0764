import { toLocalDateText } from "common/days";
import {
  formatLunarDate,
  getLunarYearMonths,
  LUNAR_DAY_NAMES,
  LUNAR_MAX_YEAR,
  LUNAR_MIN_YEAR,
  LUNAR_MONTH_NAMES,
  type LunarDate,
} from "common/lunar";
import { Field, MomentField, Select } from "@/core/ui";
import { Choices } from "../Choices";
import { type AnniversaryDraft, lunarFields, lunarFieldsOfDate, SOLAR_FIELDS } from "./draft";
import { withDots } from "./labels";

interface DateFieldsProps {
  draft: AnniversaryDraft;
  change(fields: Partial<AnniversaryDraft>): void;
}

const CALENDARS = [
  { value: "solar", label: "公历" },
  { value: "lunar", label: "农历" },
] as const;

const YEAR_OPTIONS = Array.from(
  { length: LUNAR_MAX_YEAR - LUNAR_MIN_YEAR + 1 },
  (_, index) => LUNAR_MIN_YEAR + index,
).map((year) => <option key={year} value={year}>{`${year} 年`}</option>);

const monthValue = ({ month, is_leap }: Pick<LunarDate, "month" | "is_leap">) => `${month}:${is_leap}`;

function LunarSelects({ draft, change }: DateFieldsProps) {
  const chosen: LunarDate = {
    year: draft.lunar_year ?? new Date().getFullYear(),
    month: draft.lunar_month ?? 1,
    day: draft.lunar_day ?? 1,
    is_leap: draft.lunar_is_leap,
  };
  const months = getLunarYearMonths(chosen.year);
  const monthOf = (value: string) => months.find((each) => monthValue(each) === value);
  const choose = (part?: Partial<LunarDate>) => change(lunarFields({ ...chosen, ...part }));
  return (
    <>
      <div className="grid grid-cols-3 gap-2">
        <Field label="农历年份">
          {(ids) => (
            <Select
              {...ids}
              value={chosen.year}
              onChange={({ target }) => choose({ year: Number(target.value) })}
            >
              {YEAR_OPTIONS}
            </Select>
          )}
        </Field>
        <Field label="农历月份">
          {(ids) => (
            <Select
              {...ids}
              value={monthValue(chosen)}
              onChange={({ target }) => choose(monthOf(target.value))}
            >
              {months.map((each) => (
                <option
                  key={monthValue(each)}
                  value={monthValue(each)}
                >{`${each.is_leap ? "闰" : ""}${LUNAR_MONTH_NAMES[each.month - 1]}`}</option>
              ))}
            </Select>
          )}
        </Field>
        <Field label="农历日期">
          {(ids) => (
            <Select
              {...ids}
              value={chosen.day}
              onChange={({ target }) => choose({ day: Number(target.value) })}
            >
              {LUNAR_DAY_NAMES.slice(0, monthOf(monthValue(chosen))?.days ?? 29).map((name, index) => (
                <option key={name} value={index + 1}>
                  {name}
                </option>
              ))}
            </Select>
          )}
        </Field>
      </div>
      <p className="rounded-md bg-hover px-3 py-2 text-muted text-sm">
        {formatLunarDate(draft, true)}
        <br />
        对应公历：{withDots(draft.date)}
      </p>
      {draft.repeat_yearly === 1 && (
        <p className="text-faint text-xs">
          按农历每年重复；闰月在无对应闰月的年份按同名普通月纪念，遇到小月没有三十时按月末计算。
        </p>
      )}
    </>
  );
}

export const AnniversaryDateFields = ({ draft, change }: DateFieldsProps) => (
  <>
    <Choices
      label="历法"
      options={CALENDARS}
      value={draft.calendar_type}
      onChange={(type) =>
        change(type === "solar" ? SOLAR_FIELDS : lunarFieldsOfDate(draft.date || toLocalDateText(new Date())))
      }
    />
    {draft.calendar_type === "lunar" ? (
      <LunarSelects draft={draft} change={change} />
    ) : (
      <Field label="日期">
        {(ids) => (
          <MomentField
            {...ids}
            type="date"
            required
            showYear
            min="1900-01-01"
            max="2199-12-31"
            value={draft.date}
            onChange={(date) => change({ date })}
          />
        )}
      </Field>
    )}
  </>
);
