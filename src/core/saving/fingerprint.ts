/** Recognises a text again, without a second copy of it in the browser's small storage. */
export function fingerprint(text: string) {
  let [first, second] = [0x811c9dc5, 0x9e3779b9];
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    first = Math.imul(first ^ code, 0x01000193);
    second = Math.imul(second ^ code ^ (second >>> 15), 0x85ebca6b);
  }
  return `${text.length}:${first}:${second}`;
}
