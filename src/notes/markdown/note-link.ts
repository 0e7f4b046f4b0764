/** "[[note:id|label]]". The label's length is bounded, or half-open links would take quadratic time. */
export const NOTE_LINK = /\[\[note:(\d+)(?:\|([^\]]{1,500}))?\]\]/g;
