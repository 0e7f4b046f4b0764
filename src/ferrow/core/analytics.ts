/** Where events are reported. Nothing is recorded, and nothing leaves the page. */
export const analytics = { capture(_name: string, _properties?: object) {} };
