import { type CssNode, type Declaration, find, generate, parse, walk } from "css-tree";

/** Gives the CSS value that stands in place of a picture's address. */
type CssPicture = (address: string) => string;

const FUNCTIONS =
  /^(rgba?|hsla?|hwb|(ok)?l(ab|ch)|calc|min|max|clamp|(repeating-)?(linear|radial|conic)-gradient)$/i;
const TAKES_PICTURE = /^(background|list-style)(-image)?$/i;
/** These reach the element that holds the mail, or what stands around it. */
const OUTWARD_PSEUDO = /^(host|slotted|part|scope)|\\/i;
const DEEPEST_MEDIA = 5;
/** Each fault costs the parser a pass over the whole text, so a mail could keep the server busy for minutes. */
const MOST_FAULTS = 400;
const LONGEST_CSS = 500_000;
/** Of all the pieces that a mail can bring. */
const LONGEST_TOGETHER = 2_000_000;
/** Such an address is a whole picture, which costs the parser next to nothing and doesn't count. */
const LONG_ADDRESS = 1000;

function isRefusedInValue(node: CssNode, takesPicture: boolean) {
  if (node.type === "Url") return !takesPicture;
  if (node.type === "Function") return !FUNCTIONS.test(node.name);
  // An escape could spell anything; in a string it is read and written anew.
  if (node.type === "Identifier" || node.type === "Dimension" || node.type === "Hash")
    return generate(node).includes("\\");
  return node.type === "Raw";
}

function cleanDeclaration({ property, value, important }: Declaration, picture: CssPicture) {
  if (!/^-?[a-z][a-z-]*$/i.test(property)) return [];
  if (find(value, (node) => isRefusedInValue(node, TAKES_PICTURE.test(property)))) return [];
  walk(value, {
    visit: "Url",
    enter(node, item) {
      item.data = { type: "Raw", value: ` ${picture(node.value)} ` };
    },
  });
  return `${property}:${generate(value).trim()}${important === true ? "!important" : ""}`;
}

const cleanDeclarations = (nodes: CssNode[], picture: CssPicture) =>
  nodes.flatMap((node) => (node.type === "Declaration" ? cleanDeclaration(node, picture) : [])).join(";");

function isRefusedInPrelude(node: CssNode) {
  if (node.type === "PseudoClassSelector" || node.type === "PseudoElementSelector")
    return OUTWARD_PSEUDO.test(node.name);
  return ["Raw", "Url", "Function", "GeneralEnclosed", "NestingSelector"].includes(node.type);
}

function cleanRules(nodes: CssNode[], picture: CssPicture, depth = 0): string {
  const cleaned = nodes.map((node) => {
    if (node.type !== "Rule" && node.type !== "Atrule") return "";
    if (!node.prelude || !node.block || find(node.prelude, isRefusedInPrelude)) return "";
    const inside = node.block.children.toArray();
    if (node.type === "Rule") return `${generate(node.prelude)}{${cleanDeclarations(inside, picture)}}`;
    if (node.name.toLowerCase() !== "media" || depth >= DEEPEST_MEDIA) return "";
    return `@media ${generate(node.prelude)}{${cleanRules(inside, picture, depth + 1)}}`;
  });
  return cleaned.join("");
}

/** For the CSS of one mail. Once that has had too many faults, whatever has another is dropped whole. */
export function createCssCleaner(picture: CssPicture) {
  let faults = 0;
  let length = 0;
  function takePicture(address: string) {
    if (address.length > LONG_ADDRESS) length -= address.length;
    return picture(address);
  }
  function onParseError(error: Error) {
    faults += 1;
    if (faults > MOST_FAULTS) throw error;
  }
  function clean(css: string, context: string, write: typeof cleanDeclarations) {
    if (css.length > LONGEST_CSS || length > LONGEST_TOGETHER) return "";
    length += css.length;
    try {
      const tree = parse(css, { context, onParseError });
      return tree.type === "StyleSheet" || tree.type === "DeclarationList"
        ? write(tree.children.toArray(), takePicture)
        : "";
    } catch {
      // Too many faults, or nested deeper than the stack goes.
      return "";
    }
  }
  /** A newsletter says the same few things hundreds of times. */
  const cleanedStyles = new Map<string, string>();
  function cleanStyle(css: string) {
    const cleaned = cleanedStyles.get(css) ?? clean(css, "declarationList", cleanDeclarations);
    cleanedStyles.set(css, cleaned);
    return cleaned;
  }
  return {
    /** For a style element, which nothing in the result can end. */
    cleanSheet: (css: string) => clean(css, "stylesheet", cleanRules).replaceAll("<", "\\3c "),
    /** For a style attribute. */
    cleanStyle,
  };
}
