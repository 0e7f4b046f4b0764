/*
 * Links existing resources to a project and unlinks them, in a sheet with two tabs. The add tab
 * shows pages of search results, driven by type, query and offset; the other shows the resources
 * of the project prop. Buttons on both tabs go through write, which hands the project returned by
 * the server to onUpdated. No copy is kept here, so a row changes its state only when the parent
 * passes the new project down.
 */
import {
  type AgentProject,
  type AgentProjectResource,
  type AgentResourceType,
  RESOURCE_PAGE_SIZE,
} from "common/agent";
import { Check, Plus, Unlink } from "lucide-react";
import { useState } from "react";
import { agentWorkspaceApi } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { Button, IconButton, LoadingState, MobileSheet, Notice, Select, Tabs, TextInput } from "@/core/ui";
import { SafeLink } from "../conversation/markdown";

/**
 * Also the options of the type menu, in this order. The menu casts the chosen key to
 * AgentResourceType, so each key has to be a type that the server knows.
 */
const RESOURCE_TYPE_LABELS = {
  cloud_note: "云笔记",
  cloud_notebook: "云笔记本",
  knowledge_base: "知识库",
  knowledge_page: "知识文章",
  note: "随手记",
  todo_list: "待办清单",
  todo: "待办",
  calendar_event: "日程",
  reading_book: "阅读书籍",
  habit: "习惯",
};
const failure = "操作失败，请重试";

const keyOf = ({ type, id }: AgentProjectResource) => `${type}:${id}`;

/**
 * The address is passed on only where asLink is set and the source is available. A source that is
 * gone keeps its label, struck through, and a notice takes the place of kind and excerpt. Empty
 * parts are filtered out first, so no separator is left dangling.
 */
function ResourceCaption({ resource, asLink }: { resource: AgentProjectResource; asLink: boolean }) {
  const { available, url, label, kind, excerpt } = resource;
  return (
    <div className="min-w-0 flex-1">
      <p className={available ? "truncate font-medium" : "truncate text-faint line-through"}>
        <SafeLink url={asLink && available ? url : ""}>{label}</SafeLink>
      </p>
      <p className="truncate text-muted text-xs">
        {available ? [kind, excerpt].filter(Boolean).join(" · ") : "来源已删除或不可访问"}
      </p>
    </div>
  );
}

export function ProjectResourcesPicker({
  project,
  onClose,
  onUpdated,
}: {
  project: AgentProject;
  onClose(): void;
  onUpdated(project: AgentProject): void;
}) {
  const [tab, setTab] = useState<"add" | "linked">("add");
  // Held together so that a new type or query and the return to offset 0 arrive in one step. Set
  // apart, they could ask for a later page of a search that has just begun.
  const [{ type, query, offset }, setSearch] = useState({
    type: "cloud_note" as AgentResourceType,
    query: "",
    offset: 0,
  });
  // The key names the request, so whatever changes the answer must be in it. The query stands last
  // because it is free text: in "cloud_note:0:a:b" the first two parts are still clear.
  const found = useLoad(
    `${type}:${offset}:${query}`,
    () => agentWorkspaceApi.availableResources(type, query, offset),
    { failure, pauseMs: 180 },
  );
  const { run, isBusy, error } = useAction(failure, { inline: true });
  // The key of the row written last. It is read only together with isBusy, so it need not be
  // cleared: all buttons are disabled during a write, but one alone shows the progress.
  const [written, setWritten] = useState("");
  const linked = project.resources ?? [];
  const isAdding = tab === "add";
  // Results are emptied while a search is loading, so that rows of the previous type or page
  // cannot be clicked under the new filters. The linked tab does not wait for the search.
  const rows = isAdding ? (found.isLoading ? [] : (found.data?.items ?? [])) : linked;
  // Moves by whole pages and keeps type and query. One page back from the first would be negative
  // and is held at 0.
  const turn = (pages: number) =>
    setSearch({ type, query, offset: Math.max(0, offset + pages * RESOURCE_PAGE_SIZE) });
  // Takes attachResource or detachResource, which therefore must share one signature and answer
  // with the whole project. The function is called without its object, so it must not rely on
  // this.
  function write(call: typeof agentWorkspaceApi.attachResource, resource: AgentProjectResource) {
    setWritten(keyOf(resource));
    // If the call fails, onUpdated is not reached and the rows stay as they were.
    void run(async () => onUpdated(await call(project.id, resource)));
  }
  // Fills the empty list. After a failed search it returns null, because the notice above already
  // tells the error and offers a retry.
  function withoutRows() {
    if (!isAdding) return "还没有关联资料";
    if (found.isLoading) return <LoadingState label="正在查找资料" />;
    return found.error ? null : `没有找到${RESOURCE_TYPE_LABELS[type]}，可以切换类型或调整搜索词。`;
  }
  return (
    <MobileSheet title="项目资料" desktopDialog focusInput busy={isBusy} onClose={() => isBusy || onClose()}>
      <Tabs
        label="项目资料"
        value={tab}
        onChange={setTab}
        tabs={[
          { value: "add", label: "添加资料" },
          { value: "linked", label: `已关联 · ${linked.length}` },
        ]}
      />
      {isAdding && (
        <div className="my-3 grid grid-cols-[8rem_1fr] gap-2">
          <Select
            aria-label="资料类型"
            value={type}
            onChange={({ target }) =>
              setSearch({ type: target.value as AgentResourceType, query, offset: 0 })
            }
          >
            {Object.entries(RESOURCE_TYPE_LABELS).map(([value, label]) => (
              <option key={value} value={value}>
                {label}
              </option>
            ))}
          </Select>
          <TextInput
            aria-label="搜索系统资料"
            placeholder="搜索标题或内容"
            value={query}
            onChange={({ target }) => setSearch({ type, query: target.value, offset: 0 })}
          />
        </div>
      )}
      {error && <Notice tone="danger">{error}</Notice>}
      {isAdding && found.error && (
        <Notice tone="danger" onRetry={found.reload}>
          {found.error}
        </Notice>
      )}
      <ul aria-live="polite" className="h-72 overflow-y-auto">
        {rows.map((row) => {
          // Compared by key, since search results and linked resources come from different answers
          // and are different objects. It matters on the add tab, where it keeps a resource from
          // being linked twice; on the linked tab it is true for every row.
          const isLinked = linked.some((other) => keyOf(other) === keyOf(row));
          const verb = isLinked ? "已关联" : "关联";
          return (
            <li key={keyOf(row)} className="flex items-center gap-3 py-2">
              <ResourceCaption resource={row} asLink={!isAdding} />
              {isAdding ? (
                <Button
                  size="sm"
                  aria-label={`${verb} ${row.label}`}
                  icon={isLinked ? <Check size={14} /> : <Plus size={14} />}
                  busy={isBusy && written === keyOf(row)}
                  disabled={isBusy || isLinked}
                  onClick={() => write(agentWorkspaceApi.attachResource, row)}
                >
                  {verb}
                </Button>
              ) : (
                <IconButton
                  label={`取消关联 ${row.label}`}
                  title="取消关联，保留原资料"
                  disabled={isBusy}
                  onClick={() => write(agentWorkspaceApi.detachResource, row)}
                >
                  <Unlink size={15} />
                </IconButton>
              )}
            </li>
          );
        })}
        {rows.length === 0 && (
          <li className="flex h-full items-center justify-center text-center text-muted text-sm">
            {withoutRows()}
          </li>
        )}
      </ul>
      <div className="mt-3 flex items-center gap-2">
        <p className="flex-1 text-faint text-xs">引用原资料，随更新保持同步</p>
        {isAdding && offset > 0 && <Button onClick={() => turn(-1)}>上一页</Button>}
        {isAdding && found.data?.hasMore && <Button onClick={() => turn(1)}>下一页</Button>}
        <Button kind="primary" disabled={isBusy} onClick={onClose}>
          完成
        </Button>
      </div>
    </MobileSheet>
  );
}
