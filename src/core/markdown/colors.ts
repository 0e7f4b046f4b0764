/** Whether a note may keep a colour: hexadecimal or in numbers, so that no value can carry anything else. */
export const isAcceptedColor = (value: string) => /^(?:#[\da-f]{3,8}|rgba?\([\d\s,.%]*\))$/i.test(value);
