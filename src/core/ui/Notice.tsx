import { type ComponentProps, type ReactNode, useEffect, useState } from "react";
import { Button } from "./Button";
import { classes } from "./classes";
import type { Tone } from "./tones";

interface NoticeProps extends Omit<ComponentProps<"div">, "title"> {
  tone?: Tone;
  icon?: ReactNode;
  /** A first line in the colour of the tone; the children are then ordinary text below it. */
  title?: ReactNode;
  /** At the end of the line, such as a button to try again. */
  action?: ReactNode;
  /** For a failed load: the action is then a button that tries again. */
  onRetry?(): unknown;
}

/** A message that stays in the page. Screen readers break off for a danger or a warning. */
export function Notice({
  tone = "plain",
  role = tone === "danger" || tone === "warning" ? "alert" : "status",
  icon,
  title,
  onRetry,
  action = onRetry && (
    <Button size="sm" onClick={() => onRetry()}>
      重试
    </Button>
  ),
  children,
  className,
  ...rest
}: NoticeProps) {
  const [isStanding, setStanding] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setStanding(true), 100);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div role={role} {...rest} data-tone={tone} className={classes("kit-tone kit-notice", className)}>
      {icon && <span className="flex h-5 shrink-0 items-center self-start">{icon}</span>}
      <div
        // Firefox passes on only what comes into a region that stands already. An alert is told at once.
        inert={role === "status" && !isStanding}
        className="wrap-anywhere min-w-0 flex-1"
      >
        {title && <p className="font-medium">{title}</p>}
        {title ? <div className="mt-1 text-ink">{children}</div> : children}
      </div>
      {action && <div className="-my-1 -mr-1.5 flex shrink-0 gap-1 max-md:-my-2">{action}</div>}
    </div>
  );
}
