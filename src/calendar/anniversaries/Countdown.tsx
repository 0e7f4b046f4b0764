import { classes } from "@/core/ui";

export function Countdown({ days, large }: { days: number; large?: boolean }) {
  return (
    <p className="shrink-0 text-muted text-sm">
      <span className="block">{days === 0 ? "就是今天" : days > 0 ? "还有" : "已经过去"}</span>
      <strong
        className={classes(
          "mr-1 font-semibold tabular-nums leading-tight",
          large ? "text-[2.5rem] md:text-[3.5rem]" : "text-[1.75rem]",
          large || days === 0 ? "text-accent" : days > 0 && "text-ink",
        )}
      >
        {days === 0 ? "今天" : Math.abs(days).toLocaleString()}
      </strong>
      {days !== 0 && "天"}
    </p>
  );
}
