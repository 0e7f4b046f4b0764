import { ChevronRight } from "lucide-react";
import { useState } from "react";
import { Button, EmptyState, SearchInput, Select } from "@/core/ui";
import { wikiRows } from "../rules/catalogue";
import { ALL_PAGES } from "../rules/folders";
import { useBases, useBasesStore } from "../state/context";
import { NavigationRow } from "../workspace/NavigationRow";

const STEP = 50;
const NO_CHOICE = { topic: "", branch: "", search: "", limit: STEP };

export function WikiBrowser() {
  const { chooseScope, openKnowledgeArticle } = useBasesStore();
  const name = useBases((state) => state.detail?.name);
  const groups = useBases((state) => state.catalogue.groups);
  const [choice, setChoice] = useState(NO_CHOICE);
  const { search, limit } = choice;
  const topic = groups.find(({ root }) => root === choice.topic) ?? groups[0];
  const branch = topic?.branches.includes(choice.branch) ? choice.branch : "";
  const rows = wikiRows(topic, branch, search);
  const showAll = () => chooseScope(ALL_PAGES);

  return (
    <section aria-label="知识浏览" className="flex h-full flex-col">
      <header className="flex h-12 shrink-0 items-center gap-2 border-line border-b pr-2 pl-4">
        <h2 title={name} className="truncate font-semibold">
          {name}
        </h2>
        <span className="mr-auto shrink-0 text-faint text-xs">{groups.length} 个主题</span>
        <Button kind="quiet" onClick={showAll}>
          全部知识
        </Button>
      </header>
      <div className="flex min-h-0 flex-1 max-md:flex-col">
        <nav
          aria-label="选择主题"
          className="flex shrink-0 gap-px overflow-auto border-line p-2 max-md:border-b md:w-52 md:flex-col md:border-r"
        >
          {groups.length === 0 && <p className="p-2 text-faint text-sm">暂无主题</p>}
          {groups.map((group) => (
            <NavigationRow
              key={group.root}
              isCurrent={group === topic}
              aria-pressed={group === topic}
              count={group.pages.length}
              title={group.root}
              className="max-md:max-w-60"
              onClick={() => setChoice({ ...NO_CHOICE, topic: group.root })}
            >
              {group.root}
            </NavigationRow>
          ))}
        </nav>
        <div key={topic?.root} className="min-h-0 min-w-0 flex-1 overflow-y-auto">
          <div className="mx-auto flex max-w-3xl flex-col gap-3 p-4 md:px-6">
            <header className="flex min-h-8 items-center gap-2">
              <h3 className="truncate font-semibold text-xl">{topic?.root ?? "知识列表"}</h3>
              <span className="mr-auto shrink-0 text-faint text-xs">{rows.length} 条</span>
              {!!topic?.branches.length && (
                <Select
                  aria-label="筛选二级分组"
                  className="w-36 shrink-0"
                  value={branch}
                  onChange={({ target }) => setChoice({ ...choice, branch: target.value, limit: STEP })}
                >
                  <option value="">全部分组</option>
                  {topic.branches.map((each) => (
                    <option key={each} value={each}>
                      {each}
                    </option>
                  ))}
                </Select>
              )}
            </header>
            <SearchInput
              label="搜索当前主题知识"
              value={search}
              onChange={(text) => setChoice({ ...choice, search: text, limit: STEP })}
            />
            {rows.length === 0 && (
              <EmptyState
                title={search ? "没有匹配的知识" : "此分组暂无知识"}
                action={groups.length === 0 && <Button onClick={showAll}>前往添加知识</Button>}
              />
            )}
            <ul>
              {rows.slice(0, limit).map(({ id, title }) => (
                <li key={id} className="border-line border-b">
                  <button
                    type="button"
                    title={title}
                    onClick={() => openKnowledgeArticle(id)}
                    className="-outline-offset-2 flex h-11 w-full items-center gap-2 px-2 text-left transition-colors hover:bg-hover active:bg-pressed"
                  >
                    <span className="flex-1 truncate">{title}</span>
                    <ChevronRight size={14} className="shrink-0 text-faint" />
                  </button>
                </li>
              ))}
            </ul>
            {rows.length > limit && (
              <Button kind="quiet" onClick={() => setChoice({ ...choice, limit: limit + STEP })}>
                再显示 {STEP} 条 · 还有 {rows.length - limit} 条
              </Button>
            )}
          </div>
        </div>
      </div>
    </section>
  );
}
