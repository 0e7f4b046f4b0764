import { type ButtonProps, IconButton } from "../../core/kit/Button";
import { Tooltip, TooltipContent, TooltipTrigger } from "../../core/kit/tooltip";

interface ThreadActionButtonProps extends ButtonProps {
  label: string;
  /** Where it says more than the label. */
  hint?: string;
}

/** Its tooltip stands below it, where it covers none of its neighbours. */
export const ThreadActionButton = ({ hint, ...button }: ThreadActionButtonProps) => (
  <Tooltip delayDuration={0} disableHoverableContent>
    <TooltipTrigger asChild>
      <IconButton {...button} title={undefined} />
    </TooltipTrigger>
    <TooltipContent side="bottom">{hint ?? button.label}</TooltipContent>
  </Tooltip>
);
