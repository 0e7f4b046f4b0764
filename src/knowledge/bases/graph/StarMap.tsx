import { memo, useId } from "react";
import { useIsMobile } from "@/core/ui";
import { type Graph, type GraphEdge, type GraphNode, neighbourhoodOf, type Point } from "./layout";
import { type PlacedName, placeNames } from "./placeNames";
import { type GraphView, positionOf } from "./useGraphView";

/** The ground of the map, in both themes. Topics and sources are filled with it, so that they look hollow. */
export const NIGHT = "#141d35";

interface StarActions {
  onHover(id?: string): void;
  onActivate(node: GraphNode): void;
}

interface StarMapProps extends StarActions, Pick<GraphView, "dragged" | "hovered" | "selected"> {
  graph: Graph;
  /** The drawing's units in a pixel of the screen. Names have to wait for it. */
  unit?: number;
}

const NAME_PX = 14;
/** With more lines than this only those of the star in focus are drawn, and sources stand back: all would show nothing. */
const MANY_LINES = 60;

/** The fewer stars there are, the larger they and their lines are drawn; and on a phone, where the whole map is small. */
const sizeFor = (stars: number, isPhone: boolean) =>
  Math.min(2.4, Math.max(1, Math.sqrt(80 / stars))) * (isPhone ? 1.5 : 1);

const radiusOf = ({ degree }: GraphNode, size: number) => size * Math.min(6, 2.5 + 0.65 * Math.sqrt(degree));

/** Knows nothing of pan and zoom, so that neither draws it again. */
export const StarMap = memo(
  ({ graph: { nodes, edges }, unit, dragged, hovered, selected, ...actions }: StarMapProps) => {
    const glow = useId();
    const focus = hovered ?? selected;
    const size = sizeFor(nodes.length, useIsMobile());
    const near = focus ? neighbourhoodOf(edges, focus) : undefined;
    const at = (node: GraphNode) => positionOf(node, dragged);
    const topics = nodes.filter(({ kind }) => kind === "topic");
    const names = placeNames(
      unit ? topics.map((topic) => ({ ...topic, ...at(topic), radius: radiusOf(topic, size) })) : [],
      NAME_PX * (unit ?? 1),
    );
    const touches = ({ from, to }: GraphEdge) => from.id === focus || to.id === focus;
    const isCrowded = edges.length > MANY_LINES;
    const lines = isCrowded ? edges.filter(touches) : edges;
    function opacityOf({ id, kind }: GraphNode) {
      // The names of the other topics stay readable, to go on to one of them.
      if (near && !near.has(id)) return kind === "topic" ? 0.7 : 0.18;
      return isCrowded && !near && kind === "source" ? 0.4 : 1;
    }
    return (
      <>
        <radialGradient id={glow}>
          <stop offset={0} stopColor="#a7baff" stopOpacity={0.22} />
          <stop offset={0.35} stopColor="#8272d9" stopOpacity={0.07} />
          <stop offset={1} stopColor="#8272d9" stopOpacity={0} />
        </radialGradient>
        {topics.map((node) => (
          <circle key={node.id} cx={at(node).x} cy={at(node).y} r={135} fill={`url(#${glow})`} />
        ))}
        {lines.map((edge) => {
          const { from, to } = edge;
          const isNear = touches(edge);
          return (
            <line
              key={`${from.id} ${to.id}`}
              x1={at(from).x}
              y1={at(from).y}
              x2={at(to).x}
              y2={at(to).y}
              stroke={from.kind === "source" ? "#b7a0d9" : "#8aa7df"}
              strokeOpacity={isNear ? 0.9 : focus ? 0.1 : Math.min(0.6, 0.25 * size)}
              strokeWidth={(isNear ? 1.2 : 0.8) * size}
            />
          );
        })}
        {/* The names lie below the other stars: what lies upon a name can still be pressed. */}
        {[...topics, ...nodes.filter(({ kind }) => kind !== "topic")].map((node) => (
          <Star
            key={node.id}
            node={node}
            at={at(node)}
            size={size}
            opacity={opacityOf(node)}
            hasHalo={!isCrowded}
            isHovered={node.id === hovered}
            name={names.get(node.id)}
            nameColor={node.kind === "topic" ? edges.find(({ from }) => from === node)?.to.color : undefined}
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
  opacity: number;
  hasHalo: boolean;
  isHovered: boolean;
  name?: PlacedName;
  /** That of the topic's pages. */
  nameColor?: string;
}

const Star = memo(
  ({ node, at, size, opacity, hasHalo, isHovered, name, nameColor, onHover, onActivate }: StarProps) => {
    const { id, label, color, degree, page } = node;
    return (
      // biome-ignore lint/a11y/useSemanticElements: a drawing has no button element
      <g
        role="button"
        tabIndex={0}
        data-star={id}
        aria-label={`${label}，${page ? "打开知识" : "查看关联"}`}
        transform={`translate(${at.x} ${at.y})`}
        opacity={opacity}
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
        {(hasHalo || isHovered) && (
          <circle r={size * Math.min(20, 10 + degree)} fill={color} opacity={isHovered ? 0.25 : 0.1} />
        )}
        <circle
          r={radiusOf(node, size)}
          fill={page ? color : NIGHT}
          stroke={color}
          strokeWidth={size * (page ? 0.6 : 1.2)}
        />
        {name && (
          <text
            x={name.dx}
            y={name.dy}
            dominantBaseline="central"
            textAnchor={name.dx > 0 ? "start" : "end"}
            fontSize={name.size}
            fill={nameColor}
            stroke={NIGHT}
            strokeWidth={name.size / 4}
            paintOrder="stroke"
            className="cursor-pointer font-medium"
          >
            {name.text}
          </text>
        )}
      </g>
    );
  },
);
