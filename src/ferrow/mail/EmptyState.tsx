/**
 * Draws a decorative picture, two tilted letter cards on a dashed disc, that screen readers skip.
 * The drawing lives in a fixed 192 by 192 space, so width and height only scale it.
 */
interface EmptyStateProps {
  width?: number;
  height?: number;
  className?: string;
}

/**
 * Drawn from its own top left corner, about which it is turned before it is moved into place. The
 * paths set no fill and rely on the fill="none" of the surrounding svg.
 */
const Card = ({ transform }: { transform: string }) => (
  <g transform={transform}>
    <rect width="104" height="52" rx="8" className="fill-raised stroke-line-strong" />
    <path d="M12 13h18v13H12zm0 1 9 7 9-7" strokeLinejoin="round" className="stroke-faint" />
    <path d="M40 16h40M40 24h24M13 39h78" strokeWidth="4" strokeLinecap="round" className="stroke-pressed" />
  </g>
);

/** The picture of an empty list. Its colours are those of the theme. */
export const EmptyState = ({ width = 200, height = 200, className }: EmptyStateProps) => (
  <svg
    aria-hidden="true"
    viewBox="0 0 192 192"
    fill="none"
    width={width}
    height={height}
    className={className}
  >
    <circle cx="96" cy="96" r="88" strokeDasharray="4 5" className="fill-panel stroke-line-strong" />
    <Card transform="translate(36 60) rotate(-8)" />
    <Card transform="translate(56 84) rotate(5)" />
  </svg>
);
