/**
 * Puts a text on the clipboard, also where the page may only copy what is selected. Hand in a text that has yet to come
 * as its promise: after waiting for it, some browsers would no longer see the click that asked.
 */
export async function copyText(text: string | Promise<string>) {
  try {
    if (typeof text === "string") await navigator.clipboard.writeText(text);
    else {
      const content = text.then((text) => new Blob([text], { type: "text/plain" }));
      await navigator.clipboard.write([new ClipboardItem({ "text/plain": content })]);
    }
  } catch {
    const focused = document.activeElement;
    const field = document.createElement("textarea");
    field.value = await text;
    field.readOnly = true;
    field.style.cssText = "position: fixed; left: -9999px; opacity: 0";
    document.body.append(field);
    field.select();
    const copied = document.execCommand("copy");
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
    if (!copied) throw new Error("浏览器未授予剪贴板权限");
  }
}
