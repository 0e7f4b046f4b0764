import { classes } from "@/core/ui";

interface ResultMessageProps {
  text: string;
  /** Tells a repeated message from the one before. */
  count: number;
}

/** What the last change did, for a while afloat at the lower edge of the sheet. It takes no room there. */
export const ResultMessage = ({ text, count }: ResultMessageProps) => (
  <p
    role="status"
    aria-label="功能调整结果"
    className={classes(
      "pointer-events-none sticky bottom-3 z-10 flex justify-center",
      text ? "-mt-13 h-9" : "-mt-4",
    )}
  >
    {text && (
      <span
        key={count}
        className="navigation-editor-result flex items-center rounded-lg bg-ink px-3 text-page text-sm shadow-floating"
      >
        {text}
      </span>
    )}
  </p>
);
