let inert: Document | undefined;

/** A document that requests nothing: images made in it load only once they stand in the page. */
export function inertDocument(): Document {
  inert ??= document.implementation.createHTMLDocument("");
  return inert;
}
