import { Readability } from "@mozilla/readability";
import { parseHTML } from "linkedom";
import { markdownOf } from "../../core/markdownOf";
import type { Reader } from "./reading";

/** The article of a web page, without what stands around it. The page comes in UTF-8. */
export const readArticle: Reader = (bytes) => {
  const html = bytes.toString();
  // Unlike a browser, the parser does not supply a body that the page leaves out.
  const whole = /<body[\s>]/i.test(html) ? html : `<body>${html.replace(/<\/?html\b[^<>]*>/gi, "")}</body>`;
  const { document } = parseHTML(/<html[\s>]/i.test(whole) ? whole : `<html>${whole}</html>`);
  const title = document.querySelector("title")?.textContent ?? "";
  // Some pages hide their article until a script shows it.
  for (const element of document.querySelectorAll("[style]")) element.removeAttribute("style");
  const article = new Readability(document, { serializer: (node) => markdownOf(node) }).parse();
  return { title: (article?.title || title).trim(), text: article?.content ?? "" };
};
