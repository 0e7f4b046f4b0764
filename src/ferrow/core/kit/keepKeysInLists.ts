/** The open list of a select closes by itself: its Escape would also close the composer or dialog around it. */
export function keepKeysInLists() {
  const keep = (event: KeyboardEvent) => {
    if (event.target instanceof HTMLOptionElement) event.stopImmediatePropagation();
  };
  // Before anybody else's listener.
  window.addEventListener("keydown", keep, true);
}
