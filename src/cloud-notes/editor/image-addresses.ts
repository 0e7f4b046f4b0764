/*
 * Converts image addresses between the form kept in a note and the form a page loads, and fetches
 * images that fail to load. Both conversions first ask whether an address is an upload on our
 * server, and hand back any other address unchanged. The HTML clean-up applies the stored form to
 * each image that has a source.
 */
import { authorizedFetch, noteImageUrl } from "@/core/api";
import { isHeldPicture } from "@/core/copied-pictures";

const UPLOAD_PATH = /^\/(?:uploads|api\/notes\/images)\/([a-z\d][\w.-]*\.(?:png|jpe?g|gif|webp|avif))$/i;

/** The file name of an image that was uploaded to our server, or null for any other address. */
export function noteUploadFileName(address: string): string | null {
  try {
    const { origin } = new URL(noteImageUrl("/api/version"), location.href);
    // A relative address resolves against the server's origin, not the page's. Only the path is
    // matched afterwards, so `/uploads/a.png?x=1` gives `a.png`.
    const url = new URL(address.trim(), `${origin}/`);
    return url.origin === origin ? (UPLOAD_PATH.exec(url.pathname)?.[1] ?? null) : null;
  } catch {
    return null;
  }
}

export function noteImageDisplayUrl(address: string): string {
  const name = noteUploadFileName(address);
  return name ? noteImageUrl(`/api/notes/images/${name}`) : address;
}

export function storedImageAddress(address: string): string {
  const name = noteUploadFileName(address);
  return name ? `/uploads/${name}` : address;
}

export function normaliseStoredImageHtml(html: string): string {
  if (!html.includes("<img")) return html;
  const { body } = new DOMParser().parseFromString(html, "text/html");
  for (const image of body.querySelectorAll("img[src]")) {
    const address = image.getAttribute("src") ?? "";
    if (isHeldPicture(address)) image.remove();
    else image.setAttribute("src", storedImageAddress(address));
  }
  return body.innerHTML;
}

/** Uploaded images inside an element that fail to load are fetched with the user's token. Gives the way to stop. */
export function reloadAuthorizedImages(root: HTMLElement): () => void {
  const objectUrls: string[] = [];
  async function reload({ target: image }: Event) {
    if (!(image instanceof HTMLImageElement) || image.dataset.authImageLoading) return;
    // After a successful reload the source is a blob address, which has no such path, so a blob
    // that fails to decode isn't fetched again and again.
    const path = /\/api(\/notes\/images\/[\w.-]+)$/.exec(image.src)?.[1];
    if (!path) return;
    image.dataset.authImageLoading = "true";
    const body = await authorizedFetch(path)
      .then((response) => (response.ok ? response.blob() : null))
      .catch(() => null);
    delete image.dataset.authImageLoading;
    if (!body || !image.isConnected) return;
    image.src = URL.createObjectURL(body);
    objectUrls.push(image.src);
  }
  // Error events of images don't bubble, so the root hears them only in the capture phase.
  root.addEventListener("error", reload, true);
  return () => {
    root.removeEventListener("error", reload, true);
    for (const url of objectUrls) URL.revokeObjectURL(url);
  };
}
