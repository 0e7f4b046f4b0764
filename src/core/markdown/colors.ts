/** Whether a note may keep a colour: hexadecimal or in numbers, so that no value can carry anything else. */
export const isAcceptedColor = (value: string) => /^(?:#[\da-f]{3,8}|rgba?\([\d\s,.%]*\))$/i.test(value);

/** Black, white or between, as the style engine reports them: the look of a page, unreadable in another theme. */
export function isGrey(value: string) {
  const [red = 0, green = 0, blue = 0] = value.match(/\d+/g)?.map(Number) ?? [];
  return Math.max(red, green, blue) - Math.min(red, green, blue) < 24;
}

export type Color = [red: number, green: number, blue: number, alpha: number];

/** Reads a computed colour. One in another notation counts as transparent. */
export function parseColor(text: string): Color {
  const [red = 0, green = 0, blue = 0, alpha = 1] = text.match(/[\d.]+/g)?.map(Number) ?? [];
  return text.startsWith("rgb") ? [red, green, blue, alpha] : [0, 0, 0, 0];
}

/** What is seen of a colour that covers another one by a share. */
export function mix(under: Color, over: Color, share: number): Color {
  const channel = (index: 0 | 1 | 2) => Math.round(under[index] + (over[index] - under[index]) * share);
  return [channel(0), channel(1), channel(2), 1];
}

function luminance([red, green, blue]: Color) {
  const linear = (value: number) => (value <= 10 ? value / 3294.6 : ((value / 255 + 0.055) / 1.055) ** 2.4);
  return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
}

export function contrast(one: Color, other: Color) {
  const ratio = (luminance(one) + 0.05) / (luminance(other) + 0.05);
  return Math.max(ratio, 1 / ratio);
}
