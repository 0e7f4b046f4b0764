export const stripAngleQuotes = (name = "") => name.replace(/["<>]/g, "");

/** An address without what stands around it. Digits belong to it: 123456@qq.com. */
export const trimToLetters = (address = "") => address.replace(/^[\s"'<>]+|[\s"'<>]+$/g, "");

/** For lists and headings, where nothing would stand otherwise. */
export const subjectText = (subject: string) => subject.trim() || "无主题邮件";

export const trimToWordChars = (text = "") => text.replace(/^[^\p{L}\p{N}.]+|[^\p{L}\p{N}.]+$/gu, "");

/** For an avatar: the first ASCII letter, else the first character. */
export function initialLetter(name = "") {
  const [first = ""] = /[a-z]/i.exec(name) ?? [...stripAngleQuotes(name).trim()];
  return first.toUpperCase();
}
