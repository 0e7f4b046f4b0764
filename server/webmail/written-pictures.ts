import type { Caller } from "./caller";
import { API } from "./paths";

// A picture that somebody puts into a text is uploaded. Its page shows it from there, and its mail names the part.

const KEY = String.raw`[\w-]+\.(?:png|jpeg|gif|webp)`;
const IN_PAGE = new RegExp(String.raw`(?<=\bsrc=")${API}/uploads/(${KEY})\?user=\d+(?=")`, "g");
const IN_MAIL = new RegExp(String.raw`(?<=\bsrc=")cid:(${KEY})(?=")`, "g");

export const toMailHtml = (html: string) => html.replace(IN_PAGE, "cid:$1");

export const toPageHtml = ({ owner }: Caller, html: string) =>
  html.replace(IN_MAIL, `${API}/uploads/$1?user=${owner}`);

/** With the pictures inside the text, for what outlives every mail. */
export async function withPictureBytes({ mail, owner }: Caller, html: string) {
  const addresses = new Map<string, string>();
  for (const [address, key = ""] of html.matchAll(IN_PAGE)) {
    const file = addresses.has(address) ? undefined : mail.files.find(owner, key);
    const type = `image/${key.split(".").at(-1)}`;
    if (file)
      addresses.set(address, `data:${type};base64,${(await mail.files.read(file)).toString("base64")}`);
  }
  return html.replace(IN_PAGE, (address) => addresses.get(address) ?? address);
}
