export const MESSAGE_FORMAT = "https://inlang.com/schema/inlang-message-format";

/** In each text "#" stands for the count. */
export const plural = (none: string, one: string, other: string) => [
  {
    declarations: ["input count", "local countPlural = count: plural"],
    selectors: ["countPlural"],
    match: { "countPlural=0": none, "countPlural=one": one, "countPlural=other": other },
  },
];

type Entry = string | ReturnType<typeof plural>;

/** The dotted paths to the entries of a bundle. */
export type KeyOf<Group> = {
  [Name in keyof Group & string]: Group[Name] extends Entry ? Name : `${Name}.${KeyOf<Group[Name]>}`;
}[keyof Group & string];

/** What it leaves out is shown in English. */
export type Translation<Group> = {
  [Name in keyof Group]?: Group[Name] extends Entry ? Group[Name] : Translation<Group[Name]>;
};
