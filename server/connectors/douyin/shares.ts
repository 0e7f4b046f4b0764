import { LINKS } from "../filing";

export interface Share {
  url: string;
  /** What was pasted around the link. */
  text: string;
}

/** Each link with the words before it. What follows it on its line is its own too, unless another link does. */
export function sharesIn(content: string): Share[] {
  const links = [...content.matchAll(LINKS)];
  let start = 0;
  return links.map(({ 0: url, index }, place) => {
    const next = links[place + 1];
    const afterLink = index + url.length;
    const endOfLine = next ? content.indexOf("\n", afterLink) : content.length;
    const end = endOfLine < 0 || (next && endOfLine > next.index) ? afterLink : endOfLine;
    const text = content.slice(start, end).trim();
    start = end;
    return { url, text };
  });
}

/** The same for every link to one work, whatever was appended for tracking. Nothing for a link elsewhere. */
export function workOf(link: string): string | undefined {
  if (!URL.canParse(link)) return undefined;
  const { hostname, pathname, searchParams } = new URL(link);
  if (!/(^|\.)(ies)?douyin\.com$/.test(hostname)) return undefined;
  const id = searchParams.get("modal_id") ?? /\/(?:video|note)\/(\d+)/.exec(pathname)?.[1];
  return id ?? hostname + pathname.replace(/(?<!\/)\/+$/, "");
}
