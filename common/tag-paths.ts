/** What was typed as a tag, without the "#" that some put before it. */
export const typedTag = (text: string) => text.trim().replace(/^#/, "");

/** Whether a tag path is this tag or lies below it. By whole segments: 工作室 is not below 工作. */
export const isInTag = (path: string, tag: string) => path === tag || path.startsWith(`${tag}/`);

/** The path above a tag, whether or not it is a tag itself; null at the top. */
export function parentTagPath(name: string) {
  const end = name.lastIndexOf("/");
  return end > 0 ? name.slice(0, end) : null;
}
