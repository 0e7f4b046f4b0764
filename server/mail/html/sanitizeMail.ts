import { parseUrl } from "common/parseUrl";
import { url } from "css-tree";
import { Parser } from "htmlparser2";
import sanitizeHtml from "sanitize-html";
import { htmlToText } from "../mime/htmlToText";
import { createCssCleaner } from "./createCssCleaner";
import { textAsHtml } from "./textAsHtml";

/** What stands in place of a remote picture: an address to load, the token of a mark, or nothing. */
type Picture = { address: string } | { token: string } | undefined;

interface Options {
  /** Gets every absolute http and https address of a picture, wherever it stands. */
  remotePicture(address: string): Picture;
  /** Gives the address of a picture that came with the mail, by its content id. */
  embeddedPicture?(name: string): string | undefined;
}

const DEEPEST_NESTING = 2000;
const MOST_ELEMENTS = 50_000;
const RASTER_DATA = /^data:image\/(png|jpe?g|gif|webp|avif|bmp);base64,[\w+/=]+$/i;

const words = (text: string) => text.trim().split(/\s+/);
const TAGS = words(`
  a abbr address article aside b bdi bdo big blockquote br caption center cite code col colgroup dd del details dfn div
  dl dt em figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img ins kbd li main mark nav ol p pre q rp rt
  ruby s samp section small span strike strong sub summary sup table tbody td tfoot th thead time tr tt u ul var wbr`);
/** These go with all that is in them. */
const UNSEEN_TAGS = words(
  "script style title textarea select option template iframe svg math xmp noembed noframes",
);
const PLAIN_ATTRIBUTES = new Set(
  words(`align alt bgcolor border cellpadding cellspacing class color colspan dir face height hspace id lang nowrap
  open rowspan size span start title type valign value vspace width`),
);

function absolute(text: string, schemes: RegExp) {
  const address = parseUrl(text);
  return address && schemes.test(address.protocol) ? address.href : undefined;
}

/** The text of each style element; undefined for what is too deep or too large to be worked on in good time. */
function styleSheetsOf(html: string) {
  const sheets: string[] = [];
  let [depth, elements, inStyle] = [0, 0, false];
  const parser = new Parser({
    onopentagname(name) {
      depth += 1;
      elements += 1;
      if (depth > DEEPEST_NESTING || elements > MOST_ELEMENTS) parser.pause();
      inStyle = name === "style";
      if (inStyle) sheets.push("");
    },
    ontext(text) {
      if (inStyle) sheets[sheets.length - 1] += text;
    },
    onclosetag() {
      if (depth <= DEEPEST_NESTING) depth -= 1;
      inStyle = false;
    },
  });
  parser.end(html);
  return depth > DEEPEST_NESTING || elements > MOST_ELEMENTS ? undefined : sheets;
}

const pictureFinder =
  ({ remotePicture, embeddedPicture }: Options) =>
  (written: string): Picture => {
    const text = written.trim();
    if (/^cid:/i.test(text)) {
      const address = embeddedPicture?.(text.slice(4));
      return address ? { address } : undefined;
    }
    if (/^data:/i.test(text)) {
      const address = text.replace(/\s/g, "");
      return RASTER_DATA.test(address) ? { address } : undefined;
    }
    const address = absolute(text, /^https?:$/);
    return address ? remotePicture(address) : undefined;
  };

/** Each break is an element: in a whole file without blanks they would take the reader half a minute to draw. */
const LONGEST_BROKEN = 5_600_000;

/**
 * A long address may break anywhere, also in a table, whose columns else grow with their longest word. Prices and other
 * short words stay whole, and so do escaped signs: the count never steps back into one.
 */
const withBreaks = (html: string) =>
  html.replace(/(?<=^|>)[^<]+/g, (text) =>
    // As `{32,}` it would fail at millions of signs.
    text.replace(/[!-~]{32}[!-~]*/g, (word) =>
      word.length > LONGEST_BROKEN ? word : word.replace(/(&#?\w+;|[^&]){8}(?=.)/gy, "$&<wbr>"),
    ),
  );

/** A stranger's HTML as a fragment that runs nothing, and loads nothing that `remotePicture` has not let through. */
export function sanitizeMail(html: string, options: Options): string {
  const sheets = styleSheetsOf(html);
  if (!sheets) return textAsHtml(htmlToText(html));
  const findPicture = pictureFinder(options);
  const { cleanSheet, cleanStyle } = createCssCleaner(cssPicture);

  function cssPicture(address: string) {
    const picture = findPicture(address);
    if (!picture) return "none";
    return "token" in picture ? `var(--mail-image-${picture.token},none)` : url.encode(picture.address);
  }
  function pictureAttribute(address: string | undefined, name: string, mark: string) {
    const picture = address ? findPicture(address) : undefined;
    return picture && ("token" in picture ? { [mark]: picture.token } : { [name]: picture.address });
  }
  /** Written anew, so that a mail cannot bring marks of its own. */
  function cleanTag(tagName: string, written: sanitizeHtml.Attributes): sanitizeHtml.Tag {
    const isBody = tagName === "body";
    if (!isBody && !TAGS.includes(tagName)) return { tagName, attribs: {} };
    const attribs = Object.fromEntries(
      Object.entries(written).filter(([name]) => PLAIN_ATTRIBUTES.has(name)),
    );
    const pageColor = isBody && written.bgcolor ? `background-color:${written.bgcolor};` : "";
    if (isBody) delete attribs.bgcolor;
    const style = (pageColor || written.style) && cleanStyle(pageColor + (written.style ?? ""));
    const href = tagName === "a" && absolute(written.href ?? "", /^(https?|mailto):$/);
    Object.assign(
      attribs,
      style && { style },
      href && { href, target: "_blank", rel: "noopener noreferrer" },
      tagName === "img" && pictureAttribute(written.src, "src", "data-mail-image-token"),
      pictureAttribute(written.background, "background", "data-mail-background-token"),
    );
    return { tagName: isBody ? "div" : tagName, attribs };
  }

  const sanitized = sanitizeHtml(html, {
    allowedTags: TAGS,
    nonTextTags: UNSEEN_TAGS,
    allowedAttributes: {
      "*": [...PLAIN_ATTRIBUTES, "style", "background", "data-mail-background-token"],
      a: ["href", "target", "rel"],
      img: ["src", "data-mail-image-token"],
    },
    allowedSchemes: ["http", "https", "mailto", "data"],
    parseStyleAttributes: false,
    transformTags: { "*": cleanTag },
  });
  const body = withBreaks(sanitized);
  const css = sheets.map(cleanSheet).join("");
  return css ? `<style>${css}</style>${body}` : body;
}
