/**
 * Makes file names from the titles of notes and the names of notebooks: forbidden characters
 * become "_", loose dots and spaces at the end go, and an empty rest gets a default name.
 */
const RESERVED = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.|$)/i;

// biome-ignore lint/suspicious/noControlCharactersInRegex: no file system takes them in a name
const withoutForbidden = (name: string) => name.replace(/[<>:/\\|?*"\u0000-\u001f]/g, "_");
const withoutLooseEnd = (name: string) => name.replace(/[. ]+$/, "");

export function noteFileName(title: string) {
  // Spreading cuts by code points, so no emoji is halved. The end is trimmed after the cut, which
  // may lay a space bare.
  const base = withoutLooseEnd([...withoutForbidden(title)].slice(0, 60).join("")) || "无标题";
  return `${RESERVED.test(base) ? "_" : ""}${base}.md`;
}

export const notebookFileName = (name: string, day: string) =>
  `${withoutLooseEnd(withoutForbidden(name)) || "笔记本"}-${day}.md`;
