/** Pages have a formula two or three times: as drawn, for ears, and as it was written. */
export function spellFormulas(body: Element) {
  for (const source of body.querySelectorAll("annotation[encoding='application/x-tex']")) {
    const formula = source.closest(".katex") ?? source.closest("math");
    formula?.replaceWith(
      source.textContent?.trim().replace(/^\{\\(?:display|text)style (.*)\}$/s, "$1") ?? "",
    );
  }
}
