import { uncoverWideBoxes } from "@/core/uncoverWideBoxes";

const SETTLE_MS = 500;
const LINGER_MS = 1000;
/** A picture whose server never answers must not keep the dialog away. */
const LONGEST_LOAD_MS = 10_000;

/** Of an A4 page between its margins. */
const PAPER_WIDTH = "7.27in";

/** Paper does not scroll: a mail that is wider becomes smaller. */
function fitToPaper(printed: Document) {
  for (const mail of printed.querySelectorAll<HTMLElement>(".mail")) {
    uncoverWideBoxes(mail);
    if (mail.scrollWidth > mail.clientWidth) mail.style.zoom = `${mail.clientWidth / mail.scrollWidth}`;
  }
}

/** Opens the browser's print dialog for this document alone. */
export function printInFrame(html: string) {
  const frame = document.createElement("iframe");
  frame.sandbox = "allow-same-origin allow-modals";
  frame.tabIndex = -1;
  frame.style.cssText = `position: absolute; top: -9999px; left: -9999px; width: ${PAPER_WIDTH}; height: 0; border: 0`;
  frame.srcdoc = html;

  function print() {
    frame.onload = null;
    const focused = document.activeElement as HTMLElement | null;
    try {
      if (frame.contentDocument) fitToPaper(frame.contentDocument);
      frame.contentWindow?.focus();
      frame.contentWindow?.print();
    } catch (error) {
      console.error("Error during print:", error);
    }
    // The keys belong to the client again.
    window.focus();
    focused?.focus();
    // An iPhone goes on at once, and draws the pages while its print sheet is open. Nobody tells when that closes.
    frame.ariaHidden = "true";
    setTimeout(() => {
      for (const type of ["pointerdown", "keydown"])
        window.addEventListener(type, () => frame.remove(), { once: true });
    }, LINGER_MS);
  }

  const impatience = setTimeout(print, LONGEST_LOAD_MS);
  frame.onload = () => {
    clearTimeout(impatience);
    setTimeout(print, SETTLE_MS);
  };
  document.body.append(frame);
}
