/*
 * Lays out the column that holds either the list of mails or the overview of aggregate rules, with
 * a header above and the tools around it. The filters in the store decide which of the two is
 * shown, and the header and bars follow the same decision. On a phone the selection tools stand
 * above the list, otherwise a toolbar closes the column at the bottom. Choices made here go back
 * to the store, whose new state then redraws the column.
 */
import { Plus } from "lucide-react";
import { Button, ChoiceField, classes, PaneResizer, useIsMobile, useIsWide, usePaneWidth } from "@/core/ui";
import { AggregateOverview } from "../aggregates/AggregateOverview";
import { isOverview } from "../rules/address";
import { MATCH_LABELS } from "../rules/aggregates";
import { MAIL_CATEGORIES } from "../rules/categories";
import { listTitle } from "../rules/listTitle";
import { SORT_ORDERS } from "../rules/sorting";
import { FOLDERS_OF_MAIL } from "../rules/views";
import { useMail, useMailStore } from "../state/MailProvider";
import { ListToolbar } from "./ListToolbar";
import { BulkActions, DensityToggle, MarkAllRead, SelectAll, SortControl } from "./list-tools";
import { MailList } from "./MailList";

/**
 * The first choice carries the word "all" because the filter itself is empty when no category is
 * chosen, and the field needs a value to point at.
 */
const CATEGORY_CHOICES = [
  { value: "all", label: "全部分类" },
  ...MAIL_CATEGORIES.map(({ key, label }) => ({ value: key, label })),
];

export function ListPane() {
  const pane = usePaneWidth({
    prefKey: "mailListPaneWidth",
    defaultWidth: 340,
    minWidth: 286,
    maxWidth: 520,
    maxShare: 0.28,
  });
  // Two separate questions: a window that is neither a phone nor wide gets the bottom toolbar but
  // not the stored pane width, and there the flex classes let the section fill the space.
  const [isPhone, isWide] = [useIsMobile(), useIsWide()];
  const filters = useMail((state) => state.filters);
  // The aggregate view has two faces. The overview lists the rules and has no mails to select or
  // sort, so the bars for mails are left out. With a single group open this is false, and the rule
  // bar appears above its mails.
  const showsRules = isOverview(filters);
  return (
    <>
      <section
        aria-label="邮件"
        style={isWide ? pane.style : undefined}
        className="flex min-w-0 flex-col border-line max-lg:flex-1 lg:shrink-0 lg:border-r"
      >
        <Header showsRules={showsRules} />
        {filters.view === "aggregate" && !showsRules && <RuleBar isPhone={isPhone} />}
        {isPhone && !showsRules && <SelectionBar />}
        <div className="flex min-h-0 flex-1 flex-col md:overflow-y-auto">
          {showsRules ? <AggregateOverview /> : <MailList />}
        </div>
        {!isPhone && <ListToolbar />}
      </section>
      <PaneResizer label="调整邮件列表栏宽度" pane={pane} breakpoint="lg" />
    </>
  );
}

/** In a narrow window the folders and filters above the list name it already, unless it is a group. */
function Header({ showsRules }: { showsRules: boolean }) {
  const store = useMailStore();
  const title = useMail(listTitle);
  // Counts the mails loaded so far, not those in the mailbox, so it grows as further pages are
  // fetched.
  const count = useMail((state) => state.mails.length);
  // For a view found among the folders, the header below the lg width is hidden from sight only:
  // sr-only keeps the heading there for screen readers. Other views, such as a group, keep it
  // visible.
  const isFolder = useMail(({ filters }) => FOLDERS_OF_MAIL.some(({ key }) => key === filters.view));
  return (
    <header
      className={classes(
        "flex h-14 shrink-0 items-center border-line border-b pr-2 pl-4 max-md:pl-3",
        isFolder && "max-lg:sr-only",
      )}
    >
      <div className="min-w-0 flex-1">
        <h2 className="truncate font-semibold text-lg">{title}</h2>
        <p className="truncate text-faint text-xs tabular-nums">
          {showsRules ? "按发件人或主题关键词收拢邮件" : `已加载 ${count} 封`}
        </p>
      </div>
      {showsRules ? (
        <Button
          size="sm"
          icon={<Plus size={14} />}
          className="mr-1"
          onClick={() => store.openAggregateDialog()}
        >
          新建聚合
        </Button>
      ) : (
        <CategoryChoice className="max-lg:hidden" />
      )}
    </header>
  );
}

/**
 * An empty category in the store is shown as "all". The way back is not translated here: choosing
 * that entry hands the word "all" to setFilter, so the store has to understand it as no filter.
 * The hook inside the JSX is fine, since it runs on each render without a condition.
 */
function CategoryChoice({ className }: { className?: string }) {
  const store = useMailStore();
  return (
    <ChoiceField
      label="邮件分类"
      value={useMail((state) => state.filters.category) || "all"}
      options={CATEGORY_CHOICES}
      onChange={(category) => store.setFilter("category", category)}
      className={classes("shrink-0 text-muted! text-sm", className)}
    />
  );
}

function RuleBar({ isPhone }: { isPhone: boolean }) {
  const store = useMailStore();
  // May be undefined, for instance when the rules hold no entry with the id in the filters. The
  // bar then shows the subject wording with nothing after the colon instead of failing.
  const rule = useMail(({ rules, filters }) => rules.find(({ id }) => id === filters.aggregateId));
  return (
    <div className="flex min-h-8 shrink-0 items-center border-line border-b bg-indigo-500/5 pr-2 pl-4 max-md:pl-3">
      <p className="flex-1 truncate text-muted text-xs">
        {MATCH_LABELS[rule?.match_type ?? "subject"].full}：{rule?.match_value}
      </p>
      {isPhone && (
        <Button kind="quiet" size="sm" className="text-accent!" onClick={() => store.selectView("aggregate")}>
          聚合管理
        </Button>
      )}
    </div>
  );
}

/** On a phone the whole page scrolls, and this bar stays at its top. */
function SelectionBar() {
  // The first ticked mail swaps the sort, category and density controls for the bulk actions, and
  // clearing the last tick brings them back. The select-all box stays in both cases.
  const hasSelection = useMail((state) => state.selection.size > 0);
  const order = useMail((state) => state.sortOrder);
  return (
    <div className="sticky top-0 z-10 flex shrink-0 items-center gap-1 border-line border-b bg-page px-1.5">
      <SelectAll />
      {hasSelection ? (
        <BulkActions />
      ) : (
        <>
          <span className="mr-auto truncate text-faint text-sm">{SORT_ORDERS[order].label}</span>
          <CategoryChoice />
          <DensityToggle />
          <SortControl />
          <MarkAllRead asText />
        </>
      )}
    </div>
  );
}
