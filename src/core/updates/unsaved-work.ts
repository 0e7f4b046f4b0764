/**
 * Fails while a page holds work that a reload would lose. It asks in the way of a browser that is about to leave
 * the page: whoever holds such work cancels the event.
 */
export function assertNoUnsavedWork() {
  const leaving = new Event("beforeunload", { cancelable: true });
  if (!window.dispatchEvent(leaving)) throw new Error("还有内容未保存或正在同步，请保存成功后再更新。");
}
