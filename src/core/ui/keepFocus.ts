/** For `onMouseDown` of a tool: the field or editor that it serves keeps its focus and selection. */
export const keepFocus = (event: { preventDefault(): void }) => event.preventDefault();
