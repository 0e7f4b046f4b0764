import { isText, parseJson } from "common/json";

/**
 * The longest HTML in the data that a page gives its scripts, whether it stands there below the page's title, and all
 * texts of the data but that title.
 */
export function scriptedArticle(document: Document, title: string) {
  let article = { html: "", isTitled: false };
  const texts: string[] = [];
  // The page's title goes on with the name of the site.
  const isTitle = (value: unknown) =>
    isText(value) && value.length * 2 > title.length && title.startsWith(value);
  for (const { textContent } of document.querySelectorAll("script")) {
    const script = textContent ?? "";
    // A script may give it to a variable.
    const data = parseJson(script.slice(script.indexOf("{"), script.lastIndexOf("}") + 1));
    const boxes = [{ box: data, isTitled: false }];
    for (const { box, isTitled: isOuterTitled } of boxes) {
      if (typeof box !== "object" || !box) continue;
      const values: unknown[] = Object.values(box);
      // A list below the title has comments, answers or other articles.
      const isTitled = (isOuterTitled && !Array.isArray(box)) || values.some(isTitle);
      for (const value of values) {
        if (!isText(value)) {
          boxes.push({ box: value, isTitled });
          continue;
        }
        if (!isTitle(value)) texts.push(value);
        // Some texts are data once more.
        if (value.length > article.html.length && value.includes("</p>") && !parseJson(value))
          article = { html: value, isTitled };
      }
    }
  }
  return { ...article, texts };
}
