const nothing = (_name?: string, _properties?: object) => {};

/** Where events are reported. Nothing is recorded, and nothing leaves the page. */
export const analytics = { capture: nothing, identify: nothing, reset: nothing, init: nothing };
