export const TIDY_INSTRUCTION =
  "请将以下任务详情整理成清晰、可执行的中文。保留所有事实，不要编造。使用“背景”“待办事项”“交付物/下一步”小标题和简洁列表，删除口语重复。只输出整理后的正文。";

/** The tidied text in place of the one that was sent. What was written since then stays, below it. */
export function withTidied(tidied: string, sent: string, now: string) {
  const text = tidied.trim();
  if (now === sent) return text;
  const written = now.startsWith(sent) ? now.slice(sent.length) : now;
  return `${text}\n\n${written.trim()}`.trim();
}
