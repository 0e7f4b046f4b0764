import { escapeHtml } from "common/text";
import JSZip from "jszip";
import { createNumbers } from "./createNumbers";
import { formulaOf } from "./formulaOf";

const runOf = (text: string) => `<w:r><w:t xml:space="preserve">${escapeHtml(text)}</w:t></w:r>`;

/** An empty list, so that nothing numbers the paragraph again. */
const NO_LIST = '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="0"/></w:numPr>';

/**
 * Word shows numbers and formulas that stand nowhere as text, and the library leaves them out. Here they become text.
 * It works on the source, since a tree of a long document would take all the memory that a reader is allowed.
 */
export async function spellOut(bytes: Buffer): Promise<Buffer> {
  const archive = await JSZip.loadAsync(bytes);
  const read = async (name: string) => (await archive.file(`word/${name}.xml`)?.async("string")) ?? "";
  const source = await read("document");
  const numberOf = createNumbers(await read("numbering"), await read("styles"));
  const spelt = source
    // Around a formula on a line of its own, and around a number that Word counts.
    .replace(/<m:oMathParaPr>.*?<\/m:oMathParaPr>|<\/?(?:m:oMathPara|w:fldSimple)\b[^>]*>/gs, "")
    // What stands above a character tells how it is read. Between the characters it would part their words.
    .replace(/<w:ruby>.*?<w:rubyBase>(.*?)<\/w:rubyBase>.*?<\/w:ruby>/gs, "$1")
    .replace(/<m:oMath>.*?<\/m:oMath>/gs, (formula) => runOf(formulaOf(formula)))
    // How a paragraph was formatted before a change that Word still shows.
    .replace(/<w:pPrChange .*?<\/w:pPrChange>/gs, "")
    .replace(/<w:pPr>.*?<\/w:pPr>/gs, (properties) => {
      const number = numberOf(properties);
      if (!number) return properties;
      const bare = properties
        .replace(/<w:numPr>.*?<\/w:numPr>/s, "")
        .replace("</w:pPr>", `${NO_LIST}</w:pPr>`);
      return bare + runOf(/[\u3001-\u303f\uff01-\uff60]$/.test(number) ? number : `${number} `);
    });
  if (spelt === source) return bytes;
  archive.file("word/document.xml", spelt);
  return archive.generateAsync({ type: "nodebuffer" });
}
