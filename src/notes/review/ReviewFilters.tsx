/*
 * Offers four selects for the review, by tag, excluded tag, time span and number of notes, and a
 * button that reloads it. Each select is controlled by one field of the store and writes just that
 * field back. Select values arrive as strings, so the span and the size are turned into numbers
 * before they are stored.
 */
import { Sparkles } from "lucide-react";
import { Button, Select } from "@/core/ui";
import { useNotes, useNotesStore } from "../state/NotesProvider";

/**
 * Pairs of a number of months and its label. 0 stands for no limit in time and is a real option
 * value, so it must not be treated as missing.
 */
const SPANS = [
  [0, "全部时间"],
  [3, "3个月"],
  [6, "6个月"],
  [12, "1年"],
] as const;
/**
 * These options carry no `value` attribute, so their text is the value: choosing 16 gives the
 * string "16", stored as the number 16.
 */
const SIZES = [4, 8, 12, 16, 24];

/** What the review picks from. Every change brings another selection. */
export function ReviewFilters() {
  const store = useNotesStore();
  const tags = useNotes((state) => state.tags);
  const tag = useNotes((state) => state.reviewTag);
  const excluded = useNotes((state) => state.reviewExcludedTag);
  const months = useNotes((state) => state.reviewMonths);
  const limit = useNotes((state) => state.reviewLimit);
  // Built once and placed in both tag selects, each of which puts its own empty option in front.
  const tagOptions = tags.map(({ name }) => (
    <option key={name} value={name}>
      {name}
    </option>
  ));
  return (
    <div className="flex flex-wrap items-center gap-2">
      <Select
        aria-label="回顾标签"
        value={tag}
        onChange={({ target }) => store.setState({ reviewTag: target.value })}
        className="max-w-36 max-md:max-w-[calc(50%-4px)]"
      >
        <option value="">全部标签</option>
        {tagOptions}
      </Select>
      <Select
        aria-label="排除标签"
        value={excluded}
        onChange={({ target }) => store.setState({ reviewExcludedTag: target.value })}
        className="max-w-36 max-md:max-w-[calc(50%-4px)]"
      >
        <option value="">不排除</option>
        {tagOptions}
      </Select>
      <Select
        aria-label="时间范围"
        value={months}
        onChange={({ target }) => store.setState({ reviewMonths: Number(target.value) })}
        className="max-w-26"
      >
        {SPANS.map(([value, label]) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </Select>
      <Select
        aria-label="回顾条数"
        value={limit}
        onChange={({ target }) => store.setState({ reviewLimit: Number(target.value) })}
        className="max-w-17"
      >
        {SIZES.map((size) => (
          <option key={size}>{size}</option>
        ))}
      </Select>
      <Button
        icon={<Sparkles size={14} className="text-accent" />}
        onClick={store.reloadReview}
        className="ml-auto max-md:flex-1"
      >
        生成今日回顾
      </Button>
    </div>
  );
}
