import { useEffect, useRef } from "react";
import { Button, Notice } from "../ui";
import type { KeptFormState } from "./createKeptForm";

interface ChangedElsewhereProps {
  form: Pick<KeptFormState<unknown, unknown>, "changedTwice" | "refusals"> & {
    keepOwn(name: string): void;
    takeTheirs(name: string): void;
  };
}

/** Shows what another device has written into the parts that were edited here, and lets the user choose. */
export function ChangedElsewhere({ form }: ChangedElsewhereProps) {
  const { changedTwice, refusals, keepOwn, takeTheirs } = form;
  const question = useRef<HTMLDivElement>(null);
  // Who presses the button may have scrolled away from it; who is typing is left alone.
  useEffect(() => {
    if (refusals > 0) question.current?.scrollIntoView({ block: "center" });
  }, [refusals]);
  if (changedTwice.length === 0) return null;
  return (
    <div ref={question} className="flex flex-col gap-2">
      {changedTwice.map(({ name, theirs }) => (
        <Notice key={name} tone="warning" title={`「${name}」在另一设备或窗口也改过，那边现在是：`}>
          <p className="max-h-40 overflow-y-auto whitespace-pre-wrap">{theirs || "（空）"}</p>
          <div className="mt-2.5 flex flex-wrap gap-2">
            <Button onClick={() => keepOwn(name)}>保留这里写的</Button>
            <Button onClick={() => takeTheirs(name)}>改用那边的</Button>
          </div>
        </Notice>
      ))}
    </div>
  );
}
