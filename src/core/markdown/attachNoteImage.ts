import { getAuthToken, noteImageUrl } from "@/core/api";
import { displayImageUrl, uploadPathOf } from "./addresses";

const RETRY_DELAYS_MS = [300, 900, 1800];

/** Loads an uploaded image with the user's token, for pages whose image elements carry no session. */
async function loadAuthorised(image: HTMLImageElement, uploadPath: string) {
  try {
    const token = getAuthToken();
    const response = await fetch(noteImageUrl(uploadPath.replace("/uploads/", "/api/notes/images/")), {
      credentials: "include",
      headers: token ? { Authorization: `Bearer ${token}` } : {},
    });
    if (!response.ok) throw new Error(response.statusText);
    const objectUrl = URL.createObjectURL(await response.blob());
    const release = () => URL.revokeObjectURL(objectUrl);
    image.addEventListener("load", release, { once: true });
    image.addEventListener("error", release, { once: true });
    image.dataset.noteImageObjectUrl = objectUrl;
    image.src = objectUrl;
  } catch {
    image.src = displayImageUrl(uploadPath);
  }
}

/** Shows the image of a stored address. An uploaded image that fails to load is fetched with the user's token. */
export function attachNoteImage(image: HTMLImageElement, url: string) {
  image.src = displayImageUrl(url);
  const uploadPath = uploadPathOf(url);
  if (!uploadPath) return;
  image.dataset.noteImageUrl = uploadPath;

  let authorisedLoadStarted = false;
  let retries = 0;
  image.addEventListener("error", () => {
    if (!authorisedLoadStarted) {
      authorisedLoadStarted = true;
      void loadAuthorised(image, uploadPath);
      return;
    }
    const delay = RETRY_DELAYS_MS[retries];
    if (delay === undefined) return;
    retries += 1;
    setTimeout(() => {
      const address = displayImageUrl(uploadPath);
      image.src = `${address}${address.includes("?") ? "&" : "?"}retry=${Date.now()}`;
    }, delay);
  });
}
