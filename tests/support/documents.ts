import JSZip from "jszip";

/** Documents made for a test, so that none has to be kept. */

const LINE_HEIGHT = 18;
const CODE_FONT = "<< /Type /Font /Subtype /Type1 /BaseFont /Courier >>";

const inUtf16 = (text: string) => Buffer.from(text, "utf16le").swap16().toString("hex");

function drawn(line: string, index: number) {
  const [, mark, text = ""] = /^(# |\$ )?(.*)$/s.exec(line) ?? [];
  const font = mark === "$ " ? "/C 12" : `/F ${mark ? 16 : 12}`;
  const signs = mark === "$ " ? Buffer.from(text).toString("hex") : inUtf16(text);
  return `BT ${font} Tf 50 ${800 - index * LINE_HEIGHT} Td <${signs}> Tj ET`;
}

const streamOf = (bytes: Buffer, filter = "") =>
  `<< /Length ${bytes.length} ${filter} >>\nstream\n${bytes.toString("latin1")}\nendstream`;

/**
 * A Chinese PDF that does not embed its font. A page is its lines, where "# " makes one larger, "$ " sets it in the type
 * of code and 40 signs fill one, or else its drawing, deflated. Its outline may have one title, for the first page.
 */
export function pdfOf(pages: (string[] | Buffer)[], { locked = false, title = "" } = {}): Buffer {
  const font = `/Type /Font /BaseFont /STSong-Light`;
  const last = 4 + pages.length * 2;
  const objects = [
    `<< /Type /Catalog /Pages 2 0 R ${title && `/Outlines << /First ${last} 0 R /Last ${last} 0 R >>`} >>`,
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, index) => `${4 + index * 2} 0 R`).join(" ")}] >>`,
    `<< ${font} /Subtype /Type0 /Encoding /UniGB-UCS2-H /DescendantFonts [<< ${font} /Subtype /CIDFontType0
      /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 2 >>
      /FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 >> >>] >>`,
    ...pages.flatMap((page, index) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Resources << /Font << /F 3 0 R /C ${CODE_FONT} >> >> /Contents ${5 + index * 2} 0 R >>`,
      Array.isArray(page)
        ? streamOf(Buffer.from(page.map(drawn).join("\n")))
        : streamOf(page, "/Filter /FlateDecode"),
    ]),
    `<< /Title <feff${inUtf16(title)}> /Dest [4 0 R /Fit] >>`,
  ];
  let file = "%PDF-1.4\n";
  const places = objects.map((body, index) => {
    const place = `${String(file.length).padStart(10, "0")} 00000 n \n`;
    file += `${index + 1} 0 obj\n${body}\nendobj\n`;
    return place;
  });
  const key = `<${"ab".repeat(32)}>`;
  const lock = locked
    ? `/ID [${key} ${key}] /Encrypt << /Filter /Standard /V 1 /R 2 /P -4 /O ${key} /U ${key} >>`
    : "";
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${places.join("")}`;
  const trailer = `trailer\n<< /Size ${size} /Root 1 0 R ${lock} >>\nstartxref\n${file.length}\n%%EOF`;
  return Buffer.from(file + table + trailer, "latin1");
}

function paragraphOf(line: string) {
  if (line.startsWith("<w:")) return line;
  const text = line.replace(/^# /, "");
  const style = text === line ? "" : '<w:pPr><w:pStyle w:val="Heading1"/></w:pPr>';
  return `<w:p>${style}<w:r><w:t>${text}</w:t></w:r></w:p>`;
}

const tableOf = (rows: string[][]) =>
  `<w:tbl>${rows.map((cells) => `<w:tr>${cells.map((cell) => `<w:tc>${paragraphOf(cell)}</w:tc>`).join("")}</w:tr>`).join("")}</w:tbl>`;

const WORD_NAMES = `xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"
  xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math"`;

/** Paragraphs, where "# " makes a heading, tables, and what is written as Word does; with its other parts by name. */
export function docxOf(blocks: (string | string[][])[], parts: Record<string, string> = {}): Promise<Buffer> {
  const body = blocks.map((block) => (Array.isArray(block) ? tableOf(block) : paragraphOf(block))).join("");
  const archive = new JSZip();
  for (const [name, content] of Object.entries({ ...parts, document: `<w:body>${body}</w:body>` }))
    archive.file(`word/${name}.xml`, `<w:${name} ${WORD_NAMES}>${content}</w:${name}>`);
  return archive.generateAsync({ type: "nodebuffer", compression: "DEFLATE" });
}

/** The platform only decodes it, so each sign is looked for among all pairs of bytes. */
export function inGbk(text: string): Buffer {
  const decoder = new TextDecoder("gbk");
  const pairs = new Map<string, number[]>();
  for (let first = 0xa1; first < 0xff; first++)
    for (let second = 0xa1; second < 0xff; second++)
      pairs.set(decoder.decode(Uint8Array.of(first, second)), [first, second]);
  return Buffer.from([...text].flatMap((sign) => pairs.get(sign) ?? sign.charCodeAt(0)));
}
