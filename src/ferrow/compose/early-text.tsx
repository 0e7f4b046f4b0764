let field: HTMLInputElement | undefined;
let isComposing = false;

function attach(element: HTMLInputElement) {
  [field, isComposing] = [element, false];
  element.focus({ preventScroll: true });
  return () => {
    if (field === element) field = undefined;
  };
}

/** Takes what is typed while a composer is on its way. Its first field goes on from there. */
export const EarlyText = ({ label }: { label: string }) => (
  <input
    ref={attach}
    aria-label={label}
    className="sr-only"
    onCompositionStart={() => {
      isComposing = true;
    }}
    onCompositionEnd={() => {
      isComposing = false;
    }}
  />
);

/** Hands over what was typed, and the focus with it: at once, or when an input method has finished its word. */
export function takeEarlyText(take: (text: string) => void) {
  const early = field;
  function handOver() {
    const text = early?.value ?? "";
    if (early) Object.assign(early, { value: "", hidden: true });
    take(text);
  }
  if (early && isComposing) early.addEventListener("compositionend", handOver, { once: true });
  else handOver();
}
