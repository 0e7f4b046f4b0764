import { LoaderCircle, Search } from "lucide-react";
import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from "react";
import { isComposing } from "@/core/ui/composition";
import { Button } from "../../core/kit/Button";
import { CommandInput } from "../../core/kit/command";
import { changePalette, showView, usePalette, usePaletteInput } from "../palette-state";

export const Spinner = () => (
  <LoaderCircle role="status" aria-label="Searching" className="mx-auto size-4 animate-spin" />
);

/** The command menu would take the Enter of any button inside it for a choice of its highlighted item. */
export const keepEnter = (event: KeyboardEvent) => event.key === "Enter" && event.stopPropagation();

const BackButton = (props: { onClick(): void; disabled?: boolean }) => (
  <Button
    variant="ghost"
    size="xs"
    data-square
    title="Back"
    className="-ml-2"
    onKeyDown={keepEnter}
    {...props}
  >
    ←
  </Button>
);

export const TitleBar = ({ children }: { children: string }) => (
  <div className="mail-command-bar">
    <BackButton onClick={() => showView("main")} />
    <h3 className="font-medium text-sm">{children}</h3>
  </div>
);

interface InputBarProps {
  onBack?(): void;
  /** Takes the place of the highlighted item. */
  onEnter?(): void;
  isBusy?: boolean;
}

export function InputBar({ onBack, onEnter, isBusy }: InputBarProps) {
  const input = useRef<HTMLInputElement>(null);
  const { isEnterWaiting } = usePalette();

  // Also after a search that failed: a disabled input has lost the focus.
  useLayoutEffect(() => {
    if (!isBusy) input.current?.focus();
  }, [isBusy]);

  useEffect(() => {
    if (!isEnterWaiting) return;
    // By the next frame the menu has highlighted its first item.
    const frame = requestAnimationFrame(() => {
      changePalette({ isEnterWaiting: false });
      input.current?.dispatchEvent(
        new window.KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true }),
      );
    });
    return () => cancelAnimationFrame(frame);
  }, [isEnterWaiting]);

  function onKeyDown(event: KeyboardEvent) {
    if (event.key !== "Enter" || !onEnter || isComposing(event)) return;
    event.preventDefault();
    onEnter();
  }

  return (
    <div className="mail-command-bar">
      {onBack ? <BackButton onClick={onBack} disabled={isBusy} /> : <Search />}
      <CommandInput ref={input} {...usePaletteInput()} disabled={isBusy} onKeyDown={onKeyDown} />
      {isBusy && <Spinner />}
    </div>
  );
}
