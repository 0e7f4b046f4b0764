/**
 * "![" that no reader takes for a picture from outside: an uploaded one, or brackets without an address. Behind code or
 * a backslash it depends on the reader where the brackets end, so those are not among them.
 */
const HARMLESS = /!\[(?:(?!!\[)[^\]\\`])*\](?!\((?!\s*\/(?:uploads|api\/notes\/images)\/))/g;
/** Notes are shown without these. */
const UNSHOWN = /[\uFDD0\uFDD1]/g;

/**
 * Whether any reader of notes and descriptions could show a picture of another site in a text. The tests of each reader
 * hold it to that. It may also be one that the text only begins: the next addition could complete it.
 */
export const mayShowOutsidePicture = (text: string) =>
  text.replace(UNSHOWN, "").replace(HARMLESS, "").includes("![");
