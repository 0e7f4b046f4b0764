import { pageUser } from "../page-user";

/** What the host page has asked for before its scripts were there. */
interface EarlyAnswer {
  user: string;
  address: string;
  body?: unknown;
  /** Undefined for a failure. The call then goes its usual way, as if nobody had asked. */
  whenOver: Promise<string | undefined>;
  /** Undefined until it has come. */
  text?: string;
}

declare global {
  interface Window {
    earlyAnswers?: EarlyAnswer[];
  }
}

const TIME_OUT_MS = 20_000;

export function askEarly(address: string, request: RequestInit) {
  const whenOver = fetch(address, { ...request, signal: AbortSignal.timeout(TIME_OUT_MS) })
    .then((response) => (response.ok ? response.text() : undefined))
    .catch(() => undefined);
  const answer: EarlyAnswer = { user: pageUser(), address, body: request.body, whenOver };
  whenOver.then((text) => {
    answer.text = text;
  });
  window.earlyAnswers = [...(window.earlyAnswers ?? []), answer];
  return whenOver;
}

/** Each is given once, and only to the user for whom it was asked. */
function take(isWanted: (answer: EarlyAnswer) => boolean) {
  const answers = globalThis.window?.earlyAnswers ?? [];
  const taken = answers.filter((answer) => answer.user === pageUser() && isWanted(answer));
  if (taken.length > 0) window.earlyAnswers = answers.filter((answer) => !taken.includes(answer));
  return taken;
}

/** Undefined when nobody has asked this. */
export function takeEarlyAnswer(address: string, body: unknown) {
  const [answer] = take((early) => early.address === address && early.body === body);
  return answer?.whenOver.then((text) => (text === undefined ? undefined : new Response(text)));
}

/** Those that are there already, of addresses with this beginning. */
export const takeArrivedAnswers = (beginning: string) =>
  take(({ address, text }) => address.startsWith(beginning) && text !== undefined);

/** For when something has changed since they were asked for. */
export function dropEarlyAnswers() {
  window.earlyAnswers = undefined;
}
