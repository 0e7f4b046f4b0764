/** An element with the class "kit-tone" takes its colours from its `data-tone`. */
export type Tone = "plain" | "accent" | "danger" | "warning" | "success";
