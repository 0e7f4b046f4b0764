import { WEB_ADDRESS } from "common/web-address";
import { ADDRESS } from "../rules/recipients";

const FIRST = new RegExp(WEB_ADDRESS.source, "iu");
export const LONGEST_ADDRESS = 2000;
const MAIL_ADDRESS = new RegExp(`(?<![\\w.+-])${ADDRESS}`, "gi");
/** Without "http" or "www" a word is taken for an address only below these: "readme.md" and "main.py" are files. */
const SITE =
  /(?<![\w.@/:-])(?:www\.(?:[a-z\d-]+\.)+[a-z]{2,}|(?:[a-z\d-]+\.)+(?:com|cn|net|org|edu|gov|io|hk|tw))(?![\w@-]|\.\w)/g;
/** What may follow the name of a site. Chinese letters there are the sentence. */
const PAGE = /^(?:[/?#]|:\d)/;

interface FoundAddress {
  from: number;
  to: number;
  href: string;
}

const found = (from: number, address: string, scheme = ""): FoundAddress => ({
  from,
  to: from + address.length,
  href: scheme + address,
});

/** What stands in a text to be clicked, each without the sentence around it. */
export function addressesIn(text: string): FoundAddress[] {
  const sites = [...text.matchAll(SITE)].map(({ 0: site, index }) => {
    if (!PAGE.test(text.slice(index + site.length))) return found(index, site, "http://");
    const [address = ""] = FIRST.exec(`http://${text.slice(index, index + LONGEST_ADDRESS)}`) ?? [];
    return found(index, address.slice("http://".length), "http://");
  });
  const web = [...text.matchAll(WEB_ADDRESS)].map(({ 0: address, index }) => found(index, address));
  const mail = [...text.matchAll(MAIL_ADDRESS)].map(({ 0: address, index }) =>
    found(index, address, "mailto:"),
  );
  const isWithin = (one: FoundAddress, other: FoundAddress) => one.from < other.to && other.from < one.to;
  return [...web, ...[...sites, ...mail].filter((one) => !web.some((other) => isWithin(one, other)))];
}
