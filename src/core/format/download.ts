/** Saves content on the user's device. */
export function downloadBlob(content: Blob, fileName: string) {
  const address = URL.createObjectURL(content);
  const link = document.createElement("a");
  link.href = address;
  link.download = fileName;
  link.click();
  // The browser may still be reading from the address after the click.
  setTimeout(() => URL.revokeObjectURL(address), 10_000);
}

/** Saves a text as a UTF-8 file of a type such as "text/markdown". */
export const downloadText = (text: string, fileName: string, type: string) =>
  downloadBlob(new Blob([text], { type: `${type};charset=utf-8` }), fileName);
