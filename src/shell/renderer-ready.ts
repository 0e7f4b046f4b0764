import { desktopBridge } from "@/core/host";

const VISIBLE =
  'button, input, textarea, select, img, svg, canvas, video, [role="progressbar"], [role="alert"], [role="status"]';

/** Tells the start-up watchdog and the desktop shell once that the page shows something. */
export function reportWhenVisible(root: HTMLElement) {
  setTimeout(() => {
    requestAnimationFrame(() => {
      // biome-ignore lint/performance/useDomNodeTextContent: hidden text is nothing to see
      const text = root.innerText || root.textContent || "";
      if (!text.trim() && !root.querySelector(VISIBLE)) return;
      window.dispatchEvent(new Event("brenlow:renderer-ready"));
      desktopBridge()?.reportRendererReady?.();
    });
  }, 750);
}
