import { CalendarDays, CalendarRange, ListTodo, type LucideIcon, Sun, Sunrise, X } from "lucide-react";
import { Link, useLocation, useNavigate } from "react-router";
import { usePreferences } from "@/core/preferences";
import { Drawer, IconButton, Spinner } from "@/core/ui";
import { CalendarSubscriptionList, LoadAgain, useCalendarSubscriptions } from "@/tasks";
import { loadDrawerLists, usePhoneShell } from "../phone-shell";
import { FolderRow } from "./FolderRow";
import { MobileListLink } from "./MobileListLink";
import { rowClasses } from "./row";
import { TagGrid } from "./TagGrid";

const VIEWS: { key: string; label: string; icon: LucideIcon }[] = [
  { key: "today", label: "今天", icon: Sun },
  { key: "tomorrow", label: "明天", icon: Sunrise },
  { key: "week", label: "未来 7 天", icon: CalendarRange },
  { key: "all", label: "全部任务", icon: ListTodo },
];

/** On phones, the places of the tasks page: smart views, lists, outside calendars and tags. */
export default function TodoDrawer({ open, onClose }: { open: boolean; onClose(): void }) {
  // Called here and not in `OpenDrawer`, which unmounts on closing, so the state the hook holds
  // survives from one opening to the next.
  const subscriptions = useCalendarSubscriptions(open);
  return open && <OpenDrawer subscriptions={subscriptions} onClose={onClose} />;
}

interface OpenDrawerProps {
  subscriptions: ReturnType<typeof useCalendarSubscriptions>;
  onClose(): void;
}

function OpenDrawer({ subscriptions, onClose }: OpenDrawerProps) {
  const { search } = useLocation();
  const navigate = useNavigate();
  const { getPref } = usePreferences();
  const query = new URLSearchParams(search);
  // `known` without a value means the lists have not arrived, while an empty array means the user
  // has none. The first offers a retry, the second a plain note, and neither shows during loading.
  const { lists: known, folders, tags, listsLoading } = usePhoneShell();
  const lists = known ?? [];

  // `?list=12` gives 12. Without the parameter `Number(null)` gives 0, and text that is no number
  // gives NaN, which equals no id.
  const activeListId = Number(query.get("list"));
  // Tests for presence, not content: even an empty `?tag=` means that no smart view is being
  // shown.
  const showsView = !["calendar", "list", "tag"].some((key) => query.has(key));
  const activeView = showsView ? (query.get("view") ?? getPref("todoDefaultView")) : undefined;

  return (
    <Drawer
      side="left"
      aria-label="待办清单"
      onClose={onClose}
      backdrop={{ "aria-label": "关闭待办清单", "aria-hidden": undefined }}
      overlayClassName="md:hidden"
      className="w-[76%] max-w-72"
      onClick={({ target }) => {
        // Clicks bubble up from the whole drawer, and `closest` also finds the link when its icon
        // or text was hit. Folder buttons are no links, so unfolding keeps the drawer open. A link
        // to the address already shown closes it too, which the effect on path and query in
        // `PhoneNavigation` would not do.
        if (target instanceof Element && target.closest("a")) onClose();
      }}
    >
      <div className="flex h-[54px] shrink-0 items-center gap-2.5 pr-1 pl-5">
        <ListTodo size={20} className="text-accent" />
        <h2 className="min-w-0 flex-1 truncate font-semibold text-xl">我的待办</h2>
        <IconButton label="关闭" onClick={onClose}>
          <X size={20} />
        </IconButton>
      </div>

      <div className="min-h-0 flex-1 overflow-y-auto overscroll-contain px-2.5 pb-3">
        <nav aria-label="智能视图">
          {VIEWS.map(({ key, label, icon: Icon }) => (
            <Link
              key={key}
              to={`/todos?view=${key}`}
              aria-current={key === activeView ? "page" : undefined}
              className={rowClasses()}
            >
              <Icon size={20} strokeWidth={1.75} className="shrink-0" />
              <span className="flex-1">{label}</span>
              {key === activeView && <span className="size-1.5 rounded-full bg-accent" />}
            </Link>
          ))}
        </nav>

        <Heading busy={listsLoading}>我的清单</Heading>
        {known?.length === 0 && !listsLoading && (
          <p className="px-2.5 py-2 text-faint text-sm">还没有自定义清单</p>
        )}
        {!known && !listsLoading && <LoadAgain onClick={loadDrawerLists}>清单加载失败，请重试</LoadAgain>}
        {folders.map((folder) => {
          // Folders without lists are left out. A list whose `folder_id` matches no known folder
          // isn't lost: it appears among the loose lists below.
          const inFolder = lists.filter((list) => list.folder_id === folder.id);
          return (
            inFolder.length > 0 && (
              <FolderRow key={folder.id} folder={folder} lists={inFolder} activeListId={activeListId} />
            )
          );
        })}
        {lists
          .filter((list) => !folders.some((folder) => folder.id === list.folder_id))
          .map((list) => (
            <MobileListLink key={list.id} list={list} active={list.id === activeListId} />
          ))}

        <CalendarSubscriptionList
          {...subscriptions}
          activeSource={query.get("calendar")}
          onRefresh={subscriptions.refresh}
          onSelect={(source) => {
            // Selection arrives as a callback with the source, so closing and navigating are both
            // done here. The source is encoded because it may contain characters that have a
            // meaning in a query.
            onClose();
            navigate(`/todos?calendar=${encodeURIComponent(source)}`);
          }}
        />

        {tags.length > 0 && (
          <>
            <Heading>标签</Heading>
            <TagGrid tags={tags} activeTag={query.get("tag")} />
          </>
        )}
      </div>

      <div className="shrink-0 border-line border-t px-2.5 py-1">
        <Link to="/todos?view=today" className={rowClasses("text-accent")}>
          <CalendarDays size={20} strokeWidth={1.75} />
          查看今天
        </Link>
      </div>
    </Drawer>
  );
}

function Heading({ children, busy }: { children: string; busy?: boolean }) {
  return (
    <h3 className="flex h-9 items-end gap-2 px-2.5 pb-1 font-medium text-faint text-sm">
      {children}
      {busy && <Spinner size={14} />}
    </h3>
  );
}
