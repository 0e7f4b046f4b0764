import { expect, type Locator, type Page } from "@playwright/test";

export async function centreOf(locator: Locator) {
  const box = await locator.boundingBox();
  if (!box) throw new Error("The element is not shown");
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
}

/** A drop goes to the place that was last drawn as its target, and a busy machine draws late. */
export const drawn = (page: Page) =>
  page.evaluate(async () => {
    // The move, the target found for it, and the target shown: one drawing each.
    for (const _ of [1, 2, 3])
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    const gliding = document.getAnimations().filter((animation) => animation instanceof CSSTransition);
    await Promise.allSettled(gliding.map(({ finished }) => finished));
  });

export async function takenUp(page: Page, tile: Locator) {
  await expect(tile).toHaveAttribute("aria-pressed", "true");
  await drawn(page);
}

/** A finger that rests on one element and is then drawn onto another. */
export async function dragWithFinger(page: Page, from: Locator, to: Locator) {
  await drawn(page);
  const [start, end] = [await centreOf(from), await centreOf(to)];
  const client = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: (typeof start)[]) =>
    client.send("Input.dispatchTouchEvent", { type, touchPoints });
  await touch("touchStart", start);
  await takenUp(page, from);
  for (const part of [0.25, 0.5, 0.75, 1])
    await touch("touchMove", {
      x: start.x + (end.x - start.x) * part,
      y: start.y + (end.y - start.y) * part,
    });
  await drawn(page);
  await touch("touchEnd");
  await client.detach();
}
