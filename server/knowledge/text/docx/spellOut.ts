import { escapeHtml } from "common/text";
import JSZip from "jszip";
import { createNumbers } from "./createNumbers";
import { formulaOf } from "./formulaOf";
import { createStyles, ownSetting } from "./settings";

const runOf = (text: string) => `<w:r><w:t xml:space="preserve">${escapeHtml(text)}</w:t></w:r>`;

/** An empty list, so that nothing numbers the paragraph again. */
const NO_LIST = '<w:numPr><w:ilvl w:val="0"/><w:numId w:val="0"/></w:numPr>';

/** Whether a change that Word still shows took a paragraph away, and left none of its text. */
const isTakenAway = (properties: string, rest: string) =>
  /<w:(?:del|moveFrom)\b/.test(properties) &&
  !/<w:t[ >]/.test(rest.replace(/<w:(del|moveFrom) [^>]*[^/]>.*?<\/w:\1>/gs, ""));

/**
 * Word shows numbers and formulas that stand nowhere as text, and the library leaves them out. Here they become text.
 * It works on the source, since a tree of a long document would take all the memory that a reader is allowed.
 */
export async function spellOut(bytes: Buffer): Promise<Buffer> {
  const archive = await JSZip.loadAsync(bytes);
  // Some programs write "document2.xml".
  const partOf = (name: string) =>
    archive.file(`word/${name}.xml`) ?? archive.file(new RegExp(`^word/${name}\\d+\\.xml$`))[0];
  const read = async (name: string) => (await partOf(name)?.async("string")) ?? "";
  const source = await read("document");
  const inherit = createStyles(await read("styles"));
  const numberOf = createNumbers(await read("numbering"), inherit);
  const spelt = source
    // Around a formula on a line of its own, and around a number that Word counts.
    .replace(/<m:oMathParaPr>.*?<\/m:oMathParaPr>|<\/?(?:m:oMathPara|w:fldSimple)\b[^>]*>/gs, "")
    // What stands above a character tells how it is read. Between the characters it would part their words.
    .replace(/<w:ruby>.*?<w:rubyBase>(.*?)<\/w:rubyBase>.*?<\/w:ruby>/gs, "$1")
    .replace(/<m:oMath>.*?<\/m:oMath>/gs, (formula) => runOf(formulaOf(formula)))
    // Some programs write it so, and the library would take the box for ticked.
    .replaceAll("<w14:checked w:val=", "<w14:checked w14:val=")
    // How a paragraph was formatted before a change that Word still shows.
    .replace(/<w:pPrChange .*?<\/w:pPrChange>/gs, "")
    .replace(/(<w:pPr>.*?<\/w:pPr>)(?=(.*?)<\/w:p>)/gs, (_, own: string, rest: string) => {
      // The library knows what is deleted, but not what has moved.
      if (isTakenAway(own, rest)) return own.replace(/(<\/?w:)moveFrom\b/g, "$1del");
      const ofStyle = inherit(ownSetting(own, "w:pStyle") ?? "", "w:outlineLvl").value;
      const level = ofStyle && (ownSetting(own, "w:outlineLvl") ?? ofStyle);
      // The library passes no level of the outline on, but the first alignment, which means nothing here.
      const properties = level ? own.replace("<w:pPr>", `$&<w:jc w:val="${level}"/>`) : own;
      const number = numberOf(properties);
      if (!number) return properties;
      const bare = properties
        .replace(/<w:numPr>.*?<\/w:numPr>/s, "")
        .replace("</w:pPr>", `${NO_LIST}</w:pPr>`);
      return bare + runOf(/[\u3001-\u303f\uff01-\uff60]$/.test(number) ? number : `${number} `);
    });
  if (spelt === source) return bytes;
  archive.file(partOf("document")?.name ?? "", spelt);
  return archive.generateAsync({ type: "nodebuffer" });
}
