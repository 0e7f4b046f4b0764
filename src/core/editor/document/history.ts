import type { Positions } from "./positions";

interface Step {
  html: string;
  selection?: Positions;
}

const LONGEST_TYPING = 40;
const PAUSE_MS = 700;
const MOST_STEPS = 200;

/**
 * The states that undo and redo walk through. The browser keeps a history of its own, but it does not know the
 * changes that the editor makes itself and would mix up the text after them.
 */
export class History {
  private steps: Step[] = [];
  private current = -1;
  private typedSince = 0;
  private typedAt = 0;

  reset(html: string) {
    this.steps = [{ html }];
    this.current = 0;
    this.typedSince = 0;
  }

  /** Notes where the selection stands before a change, which is where an undo of that change puts it back. */
  beforeChange(selection: Positions | undefined) {
    const step = this.steps[this.current];
    if (step && selection) step.selection = selection;
  }

  record(html: string, selection: Positions | undefined, typed: boolean) {
    const step = this.steps[this.current];
    if (step?.html === html) return;
    const now = Date.now();
    const continues = typed && this.typedSince > 0 && now - this.typedAt < PAUSE_MS;
    this.steps.length = this.current + 1;
    if (continues && this.typedSince < LONGEST_TYPING) this.steps.pop();
    else this.typedSince = 0;
    this.steps.push({ html, selection });
    if (this.steps.length > MOST_STEPS) this.steps.shift();
    this.current = this.steps.length - 1;
    this.typedSince = typed ? this.typedSince + 1 : 0;
    this.typedAt = now;
  }

  move(direction: -1 | 1): Step | undefined {
    const step = this.steps[this.current + direction];
    if (!step) return undefined;
    this.current += direction;
    this.typedSince = 0;
    return step;
  }
}
