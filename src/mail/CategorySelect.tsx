/*
 * Offers the mail categories in a select, after one option for all of them. An empty value shows
 * that option, yet choosing it reports "all", so onChange must be ready for "all" as well as for a
 * category's key.
 */
import type { ComponentProps } from "react";
import { Select } from "@/core/ui";
import { MAIL_CATEGORIES } from "./rules/categories";

interface CategorySelectProps extends Omit<ComponentProps<typeof Select>, "onChange" | "value"> {
  label: string;
  allLabel?: string;
  /** Empty for all categories. */
  value: string;
  onChange(category: string): void;
}

export const CategorySelect = ({
  label,
  allLabel = "全部分类",
  value,
  onChange,
  ...rest
}: CategorySelectProps) => (
  <Select
    {...rest}
    aria-label={label}
    value={value || "all"}
    onChange={({ target }) => onChange(target.value)}
  >
    <option value="all">{allLabel}</option>
    {MAIL_CATEGORIES.map(({ key, label }) => (
      <option key={key} value={key}>
        {label}
      </option>
    ))}
  </Select>
);
