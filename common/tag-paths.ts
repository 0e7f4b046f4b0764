/** Whether a tag path is this tag or lies below it. By whole segments: 工作室 is not below 工作. */
export const isInTag = (path: string, tag: string) => path === tag || path.startsWith(`${tag}/`);
