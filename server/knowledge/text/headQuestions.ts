import { BLOCK } from "./findArticle";

export const HEADINGS = "h1, h2, h3, h4, h5, h6";
const LINE_END = new RegExp(`^[bh]r$|${BLOCK.source}`, "i");
const LONGEST_QUESTION = 200;
const FEWEST_QUESTIONS = 3;

/** Whether no more words stand on its line on this side. */
function isLineEnd(element: Element, side: "previousSibling" | "nextSibling") {
  for (let box: Element | null = element; box && !BLOCK.test(box.localName); box = box.parentElement)
    for (let other = box[side]; other; other = other[side]) {
      if (LINE_END.test(other.nodeName)) return true;
      if (/\S/.test(other.textContent ?? "")) return false;
    }
  return true;
}

function isQuestion(bold: Element) {
  const words = bold.textContent?.trim() ?? "";
  if (words.length > LONGEST_QUESTION || !/[?？]$|^(?:Q|问)\s*[:：]/.test(words)) return false;
  // Links to the questions stand in the contents.
  if (bold.closest(`a[href], li, table, blockquote, ${HEADINGS}`) || bold.querySelector("a[href], b, strong"))
    return false;
  return isLineEnd(bold, "previousSibling") && isLineEnd(bold, "nextSibling");
}

/** Many pages of questions and answers have no headings, but questions in bold type on lines of their own. */
export function headQuestions(text: Element) {
  const questions = [...text.querySelectorAll("b, strong")].filter(isQuestion);
  // Elsewhere it may be the title of a note or a picture, and what follows does not belong to it.
  if (questions.length < FEWEST_QUESTIONS || questions.length < text.querySelectorAll(HEADINGS).length)
    return;
  for (const question of questions) {
    const heading = text.ownerDocument.createElement("h4");
    heading.append(...question.childNodes);
    question.replaceWith(heading);
  }
}
