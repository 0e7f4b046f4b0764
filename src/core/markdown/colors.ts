/** Whether a note may keep a colour: hexadecimal or in numbers, so that no value can carry anything else. */
export const isAcceptedColor = (value: string) => /^(?:#[\da-f]{3,8}|rgba?\([\d\s,.%]*\))$/i.test(value);

/** Black, white or between, as the style engine reports them: the look of a page, unreadable in another theme. */
export function isGrey(value: string) {
  const [red = 0, green = 0, blue = 0] = value.match(/\d+/g)?.map(Number) ?? [];
  return Math.max(red, green, blue) - Math.min(red, green, blue) < 24;
}
