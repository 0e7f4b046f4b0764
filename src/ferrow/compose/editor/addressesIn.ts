import { WEB_ADDRESS } from "common/web-address";
import { ADDRESS } from "../rules/recipients";

const FIRST = new RegExp(WEB_ADDRESS.source, "iu");
export const LONGEST_ADDRESS = 2000;
const MAIL_ADDRESS = new RegExp(`(?<![\\w.+-])${ADDRESS}`, "gi");
/** Without "http" a word is taken for an address only below these: "readme.md" and "main.py" are files. */
const SITE = /(?<![\w.@/:-])(?:[a-z\d-]+\.)+(?:com|cn|net|org|edu|gov|io|hk|tw)(?![\w@-]|\.\w)/g;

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
  const sites = [...text.matchAll(SITE)].map(({ index }) => {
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
