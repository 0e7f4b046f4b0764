/** What can be markup inside a line, and the backslash that keeps it from being that. "]" ends a link's label. */
const SIGNS = "\\*~`[]";
/** Stand for the signs that are text. No text holds these characters itself. */
const STAND_INS = "\ufdd0\ufdd1\ufdd2\ufdd3\ufdd4\ufdd5";

export const hideSign = (sign: string) => STAND_INS[SIGNS.indexOf(sign)] ?? sign;

/** Text whose signs no reader takes for markup. */
export const hideSigns = (text: string) => text.replace(/[\\*~`[]/g, hideSign);

/** Gives the hidden signs back, each with this before it. */
export const showSigns = (text: string, before = "") =>
  text.replace(/[\ufdd0-\ufdd5]/g, (standIn) => before + SIGNS[STAND_INS.indexOf(standIn)]);

/** Brackets that end no label, for where a backslash is text. */
export const withWideBrackets = (text: string) =>
  text.includes("]") ? text.replaceAll("[", "［").replaceAll("]", "］") : text;

/** A link's label, which would end at its first "]". */
export const hideBrackets = (label: string) =>
  label.replace(/`[^`]+`|\]/g, (found) => (found === "]" ? hideSign(found) : withWideBrackets(found)));
