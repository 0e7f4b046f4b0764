/*
 * Recognises reply and forward prefixes in several spellings, with an optional number as in
 * "AW[2]:", and builds the subject of an answer from what remains.
 */
import type { ReplyMode } from "../../core/address";

const replyPrefixPattern = /^\s*(re|aw|sv|antw)\s*(\[\d+\]\s*)?:\s*/i;
export const forwardPrefixPattern = /^\s*(fwd|fw|wg|tr)\s*(\[\d+\]\s*)?:\s*/i;

export const isReplyMode = (value: unknown): value is ReplyMode =>
  value === "reply" || value === "replyAll" || value === "forward";

/**
 * Repeats until a pass changes nothing, so "Re: FW: sv : x" ends as "x" however the prefixes are
 * mixed.
 */
function stripSubjectPrefixes(subject = ""): string {
  const shorter = subject.replace(replyPrefixPattern, "").replace(forwardPrefixPattern, "");
  return shorter === subject ? subject.trim() : stripSubjectPrefixes(shorter);
}

export function buildReplySubject(subject: string | undefined, mode: ReplyMode) {
  if (mode === "forward") return `Fwd: ${stripSubjectPrefixes(subject)}`.trim();
  return `Re: ${(subject ?? "").trim().replace(replyPrefixPattern, "")}`.trim();
}
