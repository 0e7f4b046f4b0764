/** They take files without a word to the page. */
const TAKERS = "input[type=file], [contenteditable=true]";

function refuse(event: DragEvent) {
  const { target, dataTransfer } = event;
  // A picture of a page counts as a file, too, and can be dropped as what it is.
  if (!dataTransfer?.types.includes("Files") || dataTransfer.types.includes("text/html")) return;
  if (event.defaultPrevented || (target instanceof Element && target.closest(TAKERS))) return;
  event.preventDefault();
  dataTransfer.dropEffect = "none";
}

/** A file that is dropped where nothing takes it would be opened: in Firefox in place of the page, also from a frame. */
export const refuseStrayFiles = (page: GlobalEventHandlers = window) =>
  page.addEventListener("dragover", refuse);
