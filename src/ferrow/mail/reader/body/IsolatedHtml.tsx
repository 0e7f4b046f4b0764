import { parseUrl } from "common/parseUrl";
import DOMPurify from "dompurify";
import { useEffectEvent, useLayoutEffect, useRef } from "react";
import { uncoverWideBoxes } from "@/core/uncoverWideBoxes";
import { fixEmailColors } from "./legible-colors";

/** Without any weight, so that the mail's own rules win. Only the line that mail programs draw beside a quote is ours. */
const BASE_STYLE = `
  :where(a[href]) { color: var(--accent) }
  :where(img) { max-width: 100%; object-fit: contain }
  :where(img[src][width]) { height: auto }
  :where(img:not([src])) { display: none }
  :where(pre) { white-space: pre-wrap }
  :where(table) { color: inherit; font-size: inherit }
  :where(blockquote) { margin: 8px 0; padding-left: 12px; border-left: 2px solid var(--line-strong) }
  blockquote.gmail_quote { border-color: var(--line-strong) !important }`;

/** No link may put its page in the place of the client. */
function followLink(event: Event) {
  const link = (event.target as Element).closest("a");
  if (!link) return;
  event.preventDefault();
  const address = link.getAttribute("href") ?? "";
  if (/^https?:\/\//i.test(address)) window.open(address, "_blank", "noopener,noreferrer");
  else if (/^mailto:/i.test(address)) location.assign(address);
}

/** The mail's own have short addresses. A stranger may name one of this user's others, and a copied text would hold it. */
function leaveOutOwnPictures(mail: DocumentFragment) {
  for (const picture of mail.querySelectorAll("img[src*='//']")) {
    const address = parseUrl(picture.getAttribute("src") ?? "", location.href);
    if (address?.origin === location.origin) picture.removeAttribute("src");
  }
}

function fixColors(root: ShadowRoot) {
  const defaultBackground = getComputedStyle(document.body).backgroundColor;
  for (const element of root.children) {
    try {
      fixEmailColors(element as HTMLElement, { defaultBackground });
    } catch (error) {
      console.error("Failed to fix colors in email content:", error);
    }
  }
}

/** What hangs out of a box of fixed height adds nothing to the mail's own, and would be cut off at its end. */
function watchSize(mail: HTMLElement, frame: HTMLElement) {
  const sizes = new ResizeObserver(() => {
    uncoverWideBoxes(mail);
    frame.style.minHeight = "";
    if (frame.scrollHeight <= frame.clientHeight) return;
    const scrollBar = frame.offsetHeight - frame.clientHeight;
    frame.style.minHeight = `${frame.scrollHeight + scrollBar}px`;
  });
  sizes.observe(mail);
  return () => sizes.disconnect();
}

interface IsolatedHtmlProps {
  /** As the server has processed it. */
  html: string;
  theme: string;
  onPainted(): void;
  onImageError(): void;
}

/** A stranger's HTML, whose styles reach nothing around it. */
export function IsolatedHtml({ html, theme, onPainted, onImageError }: IsolatedHtmlProps) {
  const host = useRef<HTMLDivElement>(null);
  const frame = useRef<HTMLDivElement>(null);
  const painted = useEffectEvent(onPainted);
  const hideImage = useEffectEvent(({ target }: Event) => {
    if (!(target instanceof HTMLImageElement)) return;
    target.style.setProperty("display", "none", "important");
    onImageError();
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another theme needs the sender's colours again
  useLayoutEffect(() => {
    if (!host.current || !frame.current) return;
    const root = host.current.shadowRoot ?? host.current.attachShadow({ mode: "open" });
    const base = Object.assign(document.createElement("style"), { textContent: BASE_STYLE });
    const mail = DOMPurify.sanitize(html, { RETURN_DOM_FRAGMENT: true, FORCE_BODY: true });
    if (mail) leaveOutOwnPictures(mail);
    const listening = new AbortController();
    root.addEventListener("click", followLink, { signal: listening.signal });
    root.addEventListener("error", hideImage, { signal: listening.signal, capture: true });
    root.replaceChildren(base, mail ?? "");
    fixColors(root);
    painted();
    const stopWatching = watchSize(host.current, frame.current);
    return () => {
      stopWatching();
      listening.abort();
    };
  }, [html, theme]);

  // A shadow root does not confine a fixed element. The host's parent does, and no style of the mail reaches it.
  return (
    <div ref={frame} className="overflow-x-auto overflow-y-hidden contain-paint">
      <div ref={host} data-mail-body className="wrap-break-word flow-root leading-[1.65]" />
    </div>
  );
}
