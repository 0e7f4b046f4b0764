/**
 * Fails while a page, or the mail client in its frame, holds work that a reload would lose. It asks in the way of a
 * browser that is about to leave the page: whoever holds such work cancels the event.
 */
export function assertNoUnsavedWork() {
  // A frame of another origin shows no document, and cannot be asked.
  const framed = [...document.querySelectorAll("iframe")].flatMap(
    (frame) => frame.contentDocument?.defaultView ?? [],
  );
  const refuses = (page: Window) => !page.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  if ([window, ...framed].some(refuses)) throw new Error("还有内容未保存或正在同步，请保存成功后再更新。");
}
