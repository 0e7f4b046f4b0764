/** A text that nothing else has for a name. Browsers offer `randomUUID` on safe origins alone. */
export const newId = (): string =>
  crypto.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`;
