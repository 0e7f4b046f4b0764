/*
 * Draws the side navigation: sections, projects and past conversations. What is marked as current
 * is read from the address through viewAt, while projects and conversations come from the agent
 * store, so a click has nothing to select and just navigates. To avoid drawing the history at
 * every streamed word, useListedThreads hands out the same array until a row would look different,
 * and ThreadRow is memoized on top of that. In the drawer, a click closes it before navigating.
 */
import type { AgentThread } from "common/agent";
import { ChevronDown, ChevronRight, Folder, MessageCircle, Plug, Sparkles, SquarePen, X } from "lucide-react";
import { type ComponentProps, memo, useRef, useState } from "react";
import { useLocation, useNavigate } from "react-router";
import { useToday } from "@/core/calendar/useToday";
import { Badge, Button, IconButton, Spinner, useIsMobile } from "@/core/ui";
import { projectAddress, sectionAddress, threadAddress, viewAt } from "../rules/address";
import { groupThreadsByDay, statusOf, timeOfThread } from "../rules/threads";
import { useAgentState } from "../state/store";

/**
 * The keys are compared with the section from viewAt and passed to sectionAddress, so they must be
 * keys of AGENT_SECTIONS. "as const" keeps them as literal types.
 */
const SECTIONS = [
  ["home", "助理", MessageCircle],
  ["projects", "项目", Folder],
  ["skills", "技能", Sparkles],
  ["connectors", "连接器", Plug],
] as const;
/**
 * A status that is not listed here gets no badge. That covers conversations still to be read,
 * which statusOf reports as "completed".
 */
const THREAD_STATUS_BADGES: Record<string, string> = {
  running: "正在回复",
  queued: "准备中",
  waiting_for_confirmation: "等你确认",
};
const HEADING = "mt-4 flex h-7 items-center justify-between px-2.5 text-muted text-xs";
const NOTE = "flex items-center gap-2 px-2.5 py-1 text-faint text-xs";

/**
 * The className stands after the spread, so one given by a caller is ignored. When the row is not
 * current, aria-current is left out altogether instead of being "false".
 */
const Row = ({ current, ...rest }: ComponentProps<"button"> & { current?: boolean }) => (
  <button
    type="button"
    aria-current={current || undefined}
    {...rest}
    className={`flex h-8 w-full items-center gap-2 rounded-lg px-2.5 text-left text-sm max-md:h-11 ${current ? "bg-accent-soft font-medium text-accent" : "hover:bg-hover active:bg-pressed"}`}
  />
);

/**
 * memo compares the props shallowly: a row is skipped while its thread is the same object and
 * onClose the same function. A parent that creates onClose anew at each draw undoes the saving.
 */
const ThreadRow = memo(
  ({
    thread,
    isToday,
    current,
    onClose,
  }: {
    thread: AgentThread;
    isToday: boolean;
    current: boolean;
    onClose?(): void;
  }) => {
    const navigate = useNavigate();
    const isPhone = useIsMobile();
    // An unreadable time becomes 0, and the row then shows no time at all.
    const time = new Date(timeOfThread(thread));
    const badge = THREAD_STATUS_BADGES[statusOf(thread) ?? ""];
    // The year is added only when it is not the current one: in 2030, 5 March 2029 reads
    // "2029/3/5" and 5 March 2030 reads "3/5".
    const year = time.getFullYear() === new Date().getFullYear() ? "" : `${time.getFullYear()}/`;
    return (
      <Row
        current={current}
        title={thread.title}
        onClick={() => {
          onClose?.();
          // On a phone the entry in the browser history is replaced, so going back does not lead
          // through each conversation that was opened.
          navigate(threadAddress(thread), { replace: isPhone });
        }}
      >
        <span className="flex-1 truncate">{thread.title}</span>
        {badge && <Badge tone="accent">{badge}</Badge>}
        {time.getTime() > 0 && (
          <time
            className="font-normal text-faint text-xs"
            onPointerEnter={({ currentTarget }) => {
              // The full date is formatted when the pointer arrives, not for every row at every
              // draw.
              currentTarget.title = time.toLocaleString("zh-CN");
            }}
          >
            {isToday ? time.toTimeString().slice(0, 5) : `${year}${time.getMonth() + 1}/${time.getDate()}`}
          </time>
        )}
      </Row>
    );
  },
);

/**
 * Gives 16, the length of an ISO time without its seconds.
 */
const UP_TO_THE_MINUTE = "2000-01-01T00:00".length;
/**
 * Compares what the rows show and what the list is filtered by; anything new in a row must be
 * added here or it will appear late. Times count to the minute: "2030-03-10T09:05:10" and
 * "2030-03-10T09:05:48" are alike, while 09:06 is not. An undefined b fails at the id, before the
 * other fields are read.
 */
const looksAlike = (a: AgentThread, b: AgentThread | undefined) =>
  a === b ||
  (a.id === b?.id &&
    a.title === b.title &&
    a.projectId === b.projectId &&
    statusOf(a) === statusOf(b) &&
    a.updatedAt.slice(0, UP_TO_THE_MINUTE) === b.updatedAt.slice(0, UP_TO_THE_MINUTE));

/** The threads, anew only when a row would look different: a streamed word changes none. */
function useListedThreads() {
  // A ref, because remembering the array must not itself cause a draw.
  const held = useRef<AgentThread[]>([]);
  return useAgentState(({ threads }) => {
    const before = held.current;
    // Compared place by place, so a new order counts as a change. The length is checked first
    // because every looks only at the new threads and would miss one removed from the end.
    if (before.length !== threads.length || !threads.every((each, place) => looksAlike(each, before[place])))
      held.current = threads;
    // May hold older runs than the store, so use it for listing and not for the content of a
    // conversation.
    return held.current;
  });
}

function ConversationHistory({ openId, onClose }: { openId: string | null; onClose?(): void }) {
  const projectId = useAgentState((state) => state.activeProjectId);
  const loading = useAgentState((state) => state.loading);
  // Tells an empty history from one that could not be loaded, once loading is over.
  const isRead = useAgentState((state) => !!state.runtimeStatus);
  // A thread outside any project may have no projectId; it becomes null here to match the null of
  // activeProjectId.
  const threads = useListedThreads().filter((thread) => (thread.projectId ?? null) === projectId);
  // By group key. A group without an entry counts as closed, so only today starts open.
  const [expanded, setExpanded] = useState<Record<string, boolean>>({ today: true });
  // A date with a time is read as local time, whereas a bare date is read as UTC and would fall on
  // the day before west of Greenwich. The grouping uses just the day, so noon serves as well as
  // any hour.
  const now = new Date(`${useToday()}T12:00`);
  return (
    <>
      <p className={HEADING}>
        {projectId ? "项目对话" : "最近对话"}
        {threads.length > 0 && ` (${threads.length})`}
      </p>
      {threads.length === 0 && (
        <p className={NOTE}>
          {loading && (
            <>
              <Spinner size={12} />
              正在载入
            </>
          )}
          {!loading && (isRead ? "开始对话后，记录会出现在这里" : "对话没有加载出来")}
        </p>
      )}
      {groupThreadsByDay(threads, now).map(({ key, label, threads }) => (
        <section key={key} aria-label={label}>
          <button
            type="button"
            aria-expanded={!!expanded[key]}
            className={`${NOTE} w-full max-md:h-11`}
            onClick={() => setExpanded({ ...expanded, [key]: !expanded[key] })}
          >
            {label} {threads.length}
            {expanded[key] ? <ChevronDown size={12} /> : <ChevronRight size={12} />}
          </button>
          {expanded[key] &&
            threads.map((thread) => (
              <ThreadRow
                key={thread.id}
                thread={thread}
                isToday={key === "today"}
                current={thread.id === openId}
                onClose={onClose}
              />
            ))}
        </section>
      ))}
    </>
  );
}

/** `onClose` is given in the drawer. */
export function AgentNavigationRail({ onClose }: { onClose?(): void }) {
  const navigate = useNavigate();
  // An open project also yields the section "projects". The section rows therefore check that
  // neither a thread nor a project is open, or two rows would be marked.
  const { section, threadId, projectId } = viewAt(useLocation().search);
  const projects = useAgentState((state) => state.projects);
  // Returns a handler, so calling it while drawing does not navigate yet.
  const goTo = (address: string) => () => {
    onClose?.();
    navigate(address);
  };
  return (
    <aside aria-label="Agent 工作台导航" className="flex h-full w-64 flex-col gap-2 bg-panel p-2.5">
      <div className="flex h-8 items-center justify-between pl-2.5 font-semibold">
        Agent
        {onClose && (
          <IconButton label="关闭工作台导航" onClick={onClose}>
            <X size={18} />
          </IconButton>
        )}
      </div>
      <Button icon={<SquarePen size={15} />} onClick={goTo("/agent")}>
        新建对话
      </Button>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <nav aria-label="Agent 导航">
          {SECTIONS.map(([key, label, Icon]) => (
            <Row
              key={key}
              current={key === section && !threadId && !projectId}
              onClick={goTo(sectionAddress(key))}
            >
              <Icon size={16} className="opacity-70" />
              {label}
            </Row>
          ))}
        </nav>
        <section aria-label="项目列表">
          <p className={HEADING}>
            项目
            <IconButton size="sm" label="查看全部项目" onClick={goTo(sectionAddress("projects"))}>
              <ChevronRight size={14} />
            </IconButton>
          </p>
          {projects?.map(({ id, name }) => (
            <Row key={id} current={id === projectId} onClick={goTo(projectAddress(id))}>
              <Folder size={16} className="shrink-0 opacity-70" />
              <span className="truncate">{name}</span>
            </Row>
          ))}
          {projects?.length === 0 && <p className={NOTE}>为长期工作创建一个项目</p>}
        </section>
        <ConversationHistory openId={threadId} onClose={onClose} />
      </div>
      <p className={NOTE}>对话记录自动保存</p>
    </aside>
  );
}
