import { memo, useId } from "react";
import { useIsMobile } from "@/core/ui";
import { type Graph, type GraphNode, neighbourhoodOf, type Point } from "./layout";
import { type GraphView, positionOf } from "./useGraphView";

/** The ground of the map, in both themes. Topics and sources are filled with it, so that they look hollow. */
export const NIGHT = "#141d35";

interface StarActions {
  onHover(id?: string): void;
  onActivate(node: GraphNode): void;
}

interface StarMapProps extends StarActions, Pick<GraphView, "dragged" | "hovered" | "selected"> {
  graph: Graph;
}

/** The fewer stars there are, the larger they and their lines are drawn; and on a phone, where the whole map is small. */
const sizeFor = (stars: number, isPhone: boolean) =>
  Math.min(2.4, Math.max(1, Math.sqrt(80 / stars))) * (isPhone ? 1.5 : 1);

/** Knows nothing of pan and zoom, so that neither draws it again. */
export const StarMap = memo(
  ({ graph: { nodes, edges }, dragged, hovered, selected, ...actions }: StarMapProps) => {
    const glow = useId();
    const focus = hovered ?? selected;
    const size = sizeFor(nodes.length, useIsMobile());
    const near = focus ? neighbourhoodOf(edges, focus) : undefined;
    const at = (node: GraphNode) => positionOf(node, dragged);
    return (
      <>
        <radialGradient id={glow}>
          <stop offset={0} stopColor="#a7baff" stopOpacity={0.22} />
          <stop offset={0.35} stopColor="#8272d9" stopOpacity={0.07} />
          <stop offset={1} stopColor="#8272d9" stopOpacity={0} />
        </radialGradient>
        {nodes.map(
          (node) =>
            node.kind === "topic" && (
              <circle key={node.id} cx={at(node).x} cy={at(node).y} r={135} fill={`url(#${glow})`} />
            ),
        )}
        {edges.map(({ from, to }) => {
          const touches = from.id === focus || to.id === focus;
          return (
            <line
              key={`${from.id} ${to.id}`}
              x1={at(from).x}
              y1={at(from).y}
              x2={at(to).x}
              y2={at(to).y}
              stroke={from.kind === "source" ? "#b7a0d9" : "#8aa7df"}
              strokeOpacity={touches ? 0.9 : focus ? 0.1 : Math.min(0.6, 0.25 * size)}
              strokeWidth={(touches ? 1.2 : 0.8) * size}
            />
          );
        })}
        {nodes.map((node) => (
          <Star
            key={node.id}
            node={node}
            at={at(node)}
            size={size}
            isDimmed={near?.has(node.id) === false}
            isHovered={node.id === hovered}
            {...actions}
          />
        ))}
      </>
    );
  },
);

interface StarProps extends StarActions {
  node: GraphNode;
  at: Point;
  size: number;
  isDimmed: boolean;
  isHovered: boolean;
}

const Star = memo(({ node, at, size, isDimmed, isHovered, onHover, onActivate }: StarProps) => {
  const { id, label, color, degree, page } = node;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing has no button element
    <g
      role="button"
      tabIndex={0}
      data-star={id}
      aria-label={`${label}，${page ? "打开知识" : "查看关联"}`}
      transform={`translate(${at.x} ${at.y})`}
      opacity={isDimmed ? 0.18 : 1}
      color={color}
      className="group outline-none"
      onPointerEnter={() => onHover(id)}
      onPointerLeave={() => onHover()}
      onFocus={() => onHover(id)}
      onBlur={() => onHover()}
      onKeyDown={(event) => {
        if (event.key !== "Enter" && event.key !== " ") return;
        event.preventDefault();
        onActivate(node);
      }}
    >
      <circle r={16 * size} fill="transparent" className="group-focus-visible:stroke-current" />
      <circle r={size * Math.min(20, 10 + degree)} fill={color} opacity={isHovered ? 0.25 : 0.1} />
      <circle
        r={size * Math.min(6, 2.5 + 0.65 * Math.sqrt(degree))}
        fill={page ? color : NIGHT}
        stroke={color}
        strokeWidth={size * (page ? 0.6 : 1.2)}
      />
    </g>
  );
});
