/** Calls back once what has just changed is on screen. The returned function gives that up. */
export function afterPaint(callback: () => void): () => void {
  // A page out of sight paints nothing, and neither does a test without a browser.
  if (typeof requestAnimationFrame !== "function" || document.hidden) {
    const timer = setTimeout(callback);
    return () => clearTimeout(timer);
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  const frame = requestAnimationFrame(() => {
    timer = setTimeout(callback);
  });
  return () => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}
