import { DOMParser } from "linkedom";

export type Element = ReturnType<DOMParser["parseFromString"]>["documentElement"];

export const all = (parent: Element | undefined, name: string) => [
  ...(parent?.getElementsByTagName(name) ?? []),
];
export const settingOf = (parent: Element | undefined, name: string) =>
  all(parent, name)[0]?.getAttribute("w:val") ?? "";
export const rootOf = (xml: string) =>
  new DOMParser().parseFromString(xml || "<none/>", "text/xml").documentElement;

/** A setting among the properties of a paragraph, which stay text. */
export const ownSetting = (properties: string, name: string) =>
  new RegExp(`<${name} [^>]*w:val="([^"]*)"`).exec(properties)?.[1];

interface Inherited {
  value: string;
  /** From the style that was asked for to the one that says it. */
  styles: string[];
}

/** Tells what a style says, itself or through one that it rests on. */
export function createStyles(xml: string) {
  const known = new Map(
    all(rootOf(xml), "w:style").map((style) => [style.getAttribute("w:styleId") ?? "", style]),
  );
  return function inherit(id: string, name: string, heirs: string[] = []): Inherited {
    const style = known.get(id);
    if (!style || heirs.length > 10) return { value: "", styles: heirs };
    const styles = [...heirs, id];
    const value = settingOf(style, name);
    return value ? { value, styles } : inherit(settingOf(style, "w:basedOn"), name, styles);
  };
}
