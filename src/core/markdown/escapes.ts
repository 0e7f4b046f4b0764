/** What can be markup inside a line, and the backslash that keeps it from being that. */
const SIGNS = "\\*~`[";
/** Stand for the signs that are text. No text holds these characters itself. */
const STAND_INS = "\ufdd0\ufdd1\ufdd2\ufdd3\ufdd4";

/** Text whose signs no reader takes for markup. */
export const hideSigns = (text: string) =>
  text.replace(/[\\*~`[]/g, (sign) => STAND_INS[SIGNS.indexOf(sign)] ?? sign);

/** Gives the hidden signs back, each with this before it. */
export const showSigns = (text: string, before = "") =>
  text.replace(/[\ufdd0-\ufdd4]/g, (standIn) => before + SIGNS[STAND_INS.indexOf(standIn)]);
