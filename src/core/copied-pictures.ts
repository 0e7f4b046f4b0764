import type { EditorView } from "@tiptap/pm/view";
import { newId } from "common/new-id";
import { parseUrl } from "common/parseUrl";

/**
 * A copy names its pictures by address. Those of our own pages lead nowhere for anybody else, and those of this browser's
 * memory not even for its user on another device: a text that takes such pictures in has to hold them itself.
 */

const HELD = "/copied-picture/";

/** By the address that stands for a picture until its text holds it: where it is shown from meanwhile. */
const sources = new Map<string, string>();

/** Such an address is neither stored nor sent. */
export const isHeldPicture = (address: string | null | undefined) => address?.startsWith(HELD) ?? false;

export const heldPictureSource = (address: string) => sources.get(address);

/** `isAtHome` tells of addresses that the text can keep. */
export const ownPicturesIn = (page: ParentNode, isAtHome: (address: string) => boolean = () => false) =>
  [...page.querySelectorAll<HTMLImageElement>("img[src]:not([src=''])")].filter((image) => {
    const address = image.getAttribute("src") ?? "";
    return parseUrl(address, location.href)?.origin === location.origin && !isAtHome(address);
  });

/** The bytes, with the rights of this page's user. */
export async function readPicture(address: string, name: string): Promise<File> {
  const response = await fetch(sources.get(address) ?? address);
  const picture = await response.blob();
  if (!response.ok || !picture.type.startsWith("image/")) throw new Error(`No picture at ${address}`);
  return new File([picture], name, { type: picture.type });
}

/** Gives pictures of a rich text another address, or takes them out where there is none. It is no step to undo. */
export function readdressPictures(view: EditorView, from: string, to: string | null | undefined) {
  if (view.isDestroyed) return;
  const { tr, doc } = view.state;
  doc.descendants((node, place) => {
    if (node.type.name !== "image" || node.attrs.src !== from) return;
    if (to) tr.setNodeMarkup(tr.mapping.map(place), undefined, { ...node.attrs, src: to });
    else tr.delete(tr.mapping.map(place), tr.mapping.map(place + node.nodeSize));
  });
  if (tr.docChanged) view.dispatch(tr.setMeta("addToHistory", false));
}

export interface PictureKeeper {
  isAtHome(address: string): boolean;
  /** Gives the address that the text can keep, or none after a failure that the user was told of. */
  keep(picture: File): Promise<string | null>;
  onUnreadable(): void;
}

/** For `transformPastedHTML`: the text goes in at once, and shows its pictures while they are on their way. */
export function holdCopiedPictures(html: string, view: EditorView, keeper: PictureKeeper): string {
  if (!/<img\b/i.test(html)) return html;
  const page = new DOMParser().parseFromString(html, "text/html");
  const pictures = ownPicturesIn(page, keeper.isAtHome);
  if (pictures.length === 0) return html;
  for (const picture of pictures) {
    const address = HELD + newId();
    const source = picture.getAttribute("src") ?? "";
    sources.set(address, sources.get(source) ?? source);
    picture.setAttribute("src", address);
    readPicture(address, picture.alt || "图片")
      .catch(() => void keeper.onUnreadable())
      .then((file) => file && keeper.keep(file))
      .then((kept) => readdressPictures(view, address, kept));
  }
  return page.body.innerHTML;
}
