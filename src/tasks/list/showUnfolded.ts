/** Scrolls to the first row of a group that was just opened: below the edge of the list it would go unseen. */
export const showUnfolded = (firstRow: () => Element | null | undefined) =>
  requestAnimationFrame(() => firstRow()?.scrollIntoView({ block: "nearest" }));
