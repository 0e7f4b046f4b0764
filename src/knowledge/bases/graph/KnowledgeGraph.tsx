/*
 * Shows the pages of a base as a star map with their topics and sources, under a search, a topic
 * filter and two switches. The filter decides what goes into the layout, which is worked out again
 * only when the filter or the data change. Pan, zoom, focus and dragged stars live apart in
 * useGraphView, so looking around never moves the layout itself. Every change of the filter also
 * resets that view.
 */
import { useMemo, useState } from "react";
import { Button, Checkbox, IconButton, SearchInput, Select } from "@/core/ui";
import { matchesSearch } from "../rules/catalogue";
import { isInScope } from "../rules/folders";
import { useBases, useBasesStore } from "../state/context";
import { type GraphNode, layoutKnowledgeGraph, MAX_PAGES, topicsOf } from "./layout";
import { NIGHT, StarMap } from "./StarMap";
import { useGraphView } from "./useGraphView";

const KIND_LABELS = { page: "知识", topic: "主题", source: "来源" };
/**
 * The buttons multiply by this or by its inverse, so one step in and one step out cancel: 100%
 * becomes 125% and then 100% again, unless a zoom limit cuts in.
 */
const ZOOM_STEP = 1.25;

export default function KnowledgeGraph() {
  const { openKnowledgeArticle } = useBasesStore();
  const pages = useBases((state) => state.catalogue.pages);
  const sources = useBases((state) => state.detail?.sources);
  const [filter, setFilter] = useState({ search: "", topic: "", showTopics: true, showSources: true });
  // Taken from all pages, not from the matching ones, so that the select keeps its options and
  // each topic its colour while a filter is on.
  const topics = useMemo(() => topicsOf(pages), [pages]);
  const { graph, count } = useMemo(() => {
    const { search, topic, showTopics, showSources } = filter;
    const matching = pages.filter(
      (page) => isInScope(page.folder, topic) && matchesSearch(page, search.trim()),
    );
    // Both a switched-off checkbox and a detail that has not loaded end up as an empty list.
    // Sources marked as deleted are left out.
    const cited = (showSources && sources?.filter((source) => !source.deleted_at)) || [];
    // The count is taken before the layout cuts the pages to MAX_PAGES. With 340 matches the
    // footer can therefore say that 300 of 340 are shown.
    return {
      graph: layoutKnowledgeGraph({ pages: matching, sources: cited, topics, showTopics }),
      count: matching.length,
    };
  }, [pages, sources, topics, filter]);
  const { view, unit, drawing, zoomBy, hover, activate, resetGraphView } = useGraphView(
    graph.nodes,
    openKnowledgeArticle,
  );
  // StarMap gets only the rest: dragged, hovered and selected. Passing it pan or zoom would defeat
  // its memo and draw every star again at each step of a pan.
  const { pan, zoom, ...focus } = view;
  // This is undefined when nothing is hovered or when the id has no star in the present graph, and
  // then no card is shown.
  const hovered = graph.nodes.find(({ id }) => id === view.hovered);

  // A new filter gives a new layout, in which old drag positions and an old focus would no longer
  // fit, so the view starts afresh. Each caller passes only the field that it changes.
  function narrow(change: Partial<typeof filter>) {
    setFilter({ ...filter, ...change });
    resetGraphView();
  }

  // The viewBox reaches 500 units to each side of the middle and 300 up and down. The layout stays
  // within 420 and 240, which leaves a margin for names and halos. Pan and zoom are applied to the
  // group inside the svg, so the svg's own coordinates stay fixed while the user drags.
  return (
    <section aria-label="知识图谱" className="flex h-full flex-col gap-2 overflow-y-auto p-3 md:gap-3 md:p-4">
      <header className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <h2 className="mr-auto font-semibold text-xl">知识图谱</h2>
        <SearchInput
          label="搜索图谱知识"
          placeholder="搜索知识…"
          className="w-56"
          value={filter.search}
          onChange={(search) => narrow({ search })}
        />
        <Select
          aria-label="图谱主题"
          className="w-36 max-md:grow"
          value={filter.topic}
          onChange={({ target }) => narrow({ topic: target.value })}
        >
          <option value="">全部主题</option>
          {topics.map((topic) => (
            <option key={topic} value={topic}>
              {topic}
            </option>
          ))}
        </Select>
        <Checkbox checked={filter.showTopics} onChange={(showTopics) => narrow({ showTopics })}>
          主题
        </Checkbox>
        <Checkbox checked={filter.showSources} onChange={(showSources) => narrow({ showSources })}>
          来源
        </Checkbox>
      </header>
      <div
        className="dark flex min-h-72 flex-1 flex-col overflow-hidden rounded-xl text-ink"
        style={{ background: NIGHT }}
      >
        <div className="relative flex-1">
          {/* biome-ignore lint/a11y/useSemanticElements: the group is the drawing itself */}
          <svg
            {...drawing}
            role="group"
            aria-label="知识关系图，圆点代表知识，空心点代表主题和来源"
            viewBox="-500 -300 1000 600"
            className="absolute size-full cursor-grab touch-none select-none active:cursor-grabbing"
          >
            <g transform={`translate(${pan.x} ${pan.y}) scale(${zoom})`}>
              <StarMap graph={graph} unit={unit} {...focus} onHover={hover} onActivate={activate} />
            </g>
          </svg>
          {graph.nodes.length === 0 && (
            <p className="pointer-events-none absolute inset-0 grid place-items-center text-muted">
              没有匹配的知识
            </p>
          )}
          {hovered && <PeekCard node={hovered} />}
        </div>
        <footer className="flex flex-wrap items-center justify-between gap-x-4 border-white/10 border-t py-1 pr-1 pl-3 text-muted text-xs max-md:justify-center max-md:pt-2">
          <span>悬停探索 · 点击阅读 · 拖动与缩放</span>
          <span className="md:mr-auto">
            {count > MAX_PAGES ? `显示前 ${MAX_PAGES} / ${count} 条，请搜索或筛选` : `${count} 条知识`} ·{" "}
            {graph.edges.length} 条关系
          </span>
          <div className="flex items-center">
            <IconButton label="缩小图谱" className="text-lg" onClick={() => zoomBy(1 / ZOOM_STEP)}>
              −
            </IconButton>
            <span className="w-10 text-center tabular-nums">{Math.round(zoom * 100)}%</span>
            <IconButton label="放大图谱" className="text-lg" onClick={() => zoomBy(ZOOM_STEP)}>
              ＋
            </IconButton>
            <Button kind="quiet" onClick={resetGraphView}>
              复位
            </Button>
          </div>
        </footer>
      </div>
      <p className="text-faint text-xs md:text-center">每颗星是一条知识 · 连线表示主题归属或来源引用</p>
    </section>
  );
}

/**
 * Describes the hovered star. The card lets the pointer through, or it would take the hover from a
 * star beneath it. Its last line depends on the page, as activation does: a star with a page opens
 * it, and one without is only put in focus.
 */
const PeekCard = ({ node: { kind, degree, label, page } }: { node: GraphNode }) => (
  <div
    role="status"
    className="wrap-anywhere pointer-events-none absolute top-3 left-3 w-60 space-y-1 rounded-lg border border-white/10 bg-raised/90 p-3 text-muted text-xs"
  >
    <p>
      {KIND_LABELS[kind]} · {degree} 个关联
    </p>
    <p className="line-clamp-3 font-medium text-base text-ink">{label}</p>
    {page?.folder && <p className="line-clamp-2">{page.folder}</p>}
    <p className="text-accent">{page ? "点击星点，打开阅读 ↗" : "点击星点，聚焦关联"}</p>
  </div>
);
