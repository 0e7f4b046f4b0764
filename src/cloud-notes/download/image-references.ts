/*
 * Finds the images in a Markdown text, whether written inline, by reference or as HTML, and can
 * put their places in the archive into it. Each occurrence becomes a `Reference` with its sources
 * and a way to rewrite itself. `findImages` merges the sources by key and replaces only the ranges
 * of changed references, so the rest of the text stays as it was.
 */
import { groupBy } from "common/groupBy";
import { fromMarkdown } from "mdast-util-from-markdown";
import { inertDocument } from "@/core/markdown/inertDocument";
import { type CloudImageSource, classifyImageSource } from "./classifyImageSource";
import { hasImageTag, oneLine } from "./plain-download";

type Tree = ReturnType<typeof fromMarkdown>;
type TreeNode = Tree | Tree["children"][number];

/** The place in the archive of each image that arrived, by the key of its source. */
export type ImagePaths = ReadonlyMap<string, string>;

interface Reference {
  sources: CloudImageSource[];
  /** Its new text, or none when it stays as it is. */
  rewrite(paths: ImagePaths): string | undefined;
}

/**
 * Brackets, quotes and backslashes are escaped, or they would end the image early: the alt text
 * "a]b" becomes "a\]b".
 */
function imageMarkdown(alt: string, path: string, title?: string | null) {
  const quoted = title ? ` "${oneLine(title).replace(/[\\"]/g, "\\$&")}"` : "";
  return `![${oneLine(alt).replace(/[\\[\]]/g, "\\$&")}](${path}${quoted})`;
}

function markdownImage(alt: string, { url, title }: { url: string; title?: string | null }): Reference {
  const source = url ? classifyImageSource(url) : undefined;
  return {
    sources: source ? [source] : [],
    rewrite(paths) {
      // An image without a source, or one that did not arrive, gives undefined here, and its text
      // stays.
      const path = source && paths.get(source.key);
      return path && imageMarkdown(alt, path, title);
    },
  };
}

/**
 * The parsed elements are kept for `rewrite`, which changes them in place and then writes them
 * out.
 */
export function htmlImages(html: string): Reference {
  const holder = inertDocument().createElement("div");
  holder.innerHTML = html;
  const images = [...holder.querySelectorAll("img")].flatMap((image) => {
    // The attribute gives the address as written, while the property `src` would give it resolved.
    const address = image.getAttribute("src");
    const source = address && classifyImageSource(address);
    return source ? [{ image, source }] : [];
  });
  return {
    sources: images.map(({ source }) => source),
    rewrite(paths) {
      // Writing out parsed HTML can alter quotes and spacing, so HTML without an arrived image is
      // not written out.
      if (!images.some(({ source }) => paths.has(source.key))) return undefined;
      for (const { image, source } of images) {
        const path = paths.get(source.key);
        if (!path) continue;
        image.setAttribute("src", path);
        // A browser may prefer an address in `srcset` to the new `src`.
        image.removeAttribute("srcset");
        image.removeAttribute("data-src");
      }
      // The sources of a `picture` go before its `img`, too.
      for (const alternative of holder.querySelectorAll("picture source")) alternative.remove();
      return holder.innerHTML;
    },
  };
}

/**
 * A parent comes before its children, which gives the order of the text.
 */
const withDescendants = (node: TreeNode): TreeNode[] =>
  "children" in node ? [node, ...node.children.flatMap(withDescendants)] : [node];

/** The images that a Markdown text shows, in the order of their first mention, and the text with their new places. */
export function findImages(markdown: string) {
  const nodes = withDescendants(fromMarkdown(markdown));
  // Labels match regardless of case, so "[ref]" finds "[REF]:". When a label is defined twice, the
  // first definition counts, as in CommonMark.
  const definitions = groupBy(
    nodes.filter((node) => node.type === "definition"),
    ({ identifier }) => identifier.toLowerCase(),
  );

  function referenceOf(node: TreeNode) {
    if (node.type === "image") return markdownImage(node.alt ?? "", node);
    if (node.type === "html") return hasImageTag(node.value) ? htmlImages(node.value) : undefined;
    if (node.type !== "imageReference") return undefined;
    const definition = definitions.get(node.identifier.toLowerCase())?.[0];
    return definition && markdownImage(node.alt ?? "", definition);
  }

  // Image and HTML nodes have no children, so the ranges do not overlap and can be replaced one by
  // one.
  const references = nodes.flatMap((node) => {
    const reference = referenceOf(node);
    const [start, end] = [node.position?.start.offset, node.position?.end.offset];
    return reference && start !== undefined && end !== undefined ? [{ ...reference, start, end }] : [];
  });
  // A key that comes again keeps its first place in the `Map`, so the images are numbered by first
  // mention.
  return {
    sources: new Map(references.flatMap(({ sources }) => sources).map((source) => [source.key, source])),
    // From the end, so that the offsets before stay true.
    rewrite: (paths: ImagePaths) =>
      references.reduceRight(
        (text, { start, end, rewrite }) =>
          text.slice(0, start) + (rewrite(paths) ?? text.slice(start, end)) + text.slice(end),
        markdown,
      ),
  };
}
