/**
 * All that lies over a page. `zIndex` is what covers what; of the open layers, Escape and the phone's back action close
 * the one with the highest `priority` first. A z-index that only orders the parts of one component stays below 30.
 */
export const LAYERS = {
  /** The phone's bottom bar and its round button. */
  phoneBar: { zIndex: 30 },
  /** A mode of the page itself, such as selecting many rows. */
  pageMode: { priority: 20 },
  drawer: { zIndex: 50, priority: 40 },
  /** One record over the whole of a narrow window. */
  detail: { zIndex: 50, priority: 50 },
  /** A question that the page itself asks before it clears something. */
  question: { priority: 60 },
  detailMenu: { priority: 85 },
  sidePanel: { zIndex: 90, priority: 90 },
  palette: { zIndex: 100, priority: 90 },
  sheet: { zIndex: 100, priority: 100 },
  popover: { zIndex: 110, priority: 70 },
  /** What opens from a dialog, a card or an editor, and closes before it. */
  menu: { zIndex: 110, priority: 110 },
  picker: { priority: 120 },
  completion: { priority: 130 },
  suggestions: { priority: 140 },
  drag: { zIndex: 1000, priority: 150 },
  reminders: { zIndex: 9998 },
  search: { zIndex: 10000, priority: 80 },
  toasts: { zIndex: 10100 },
  update: { zIndex: 10200, priority: 120 },
  signIn: { zIndex: 10300, priority: 200 },
} as const satisfies Record<string, Partial<Layer>>;

export interface Layer {
  zIndex: number;
  priority: number;
}

/** The priority for what opens now: its own, or over a dialog one that closes it before the dialog. */
export const priorityOnTop = ({ priority }: Layer) =>
  document.querySelector("[data-modal]") ? LAYERS.menu.priority : priority;
