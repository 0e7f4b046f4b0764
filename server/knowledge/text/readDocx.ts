import { parseHTML } from "linkedom";
import mammoth from "mammoth";
import { markdownOf } from "../../core/markdownOf";
import { type Reader, Unreadable } from "./reading";

/** An encrypted document comes in the container of the old format. */
const OLD_CONTAINER = "d0cf11e0";

export const readDocx: Reader = async (buffer) => {
  if (buffer.toString("hex", 0, 4) === OLD_CONTAINER) {
    throw new Unreadable("文档设有密码，或是旧版 .doc 格式，请另存为不带密码的 .docx");
  }
  const convertImage = mammoth.images.imgElement(async () => ({ src: "" }));
  const { value } = await mammoth.convertToHtml(
    { buffer },
    { convertImage, styleMap: ["p.Title => h1:fresh"] },
  );
  return { text: markdownOf(parseHTML(`<html><body>${value}</body></html>`).document.body) };
};
