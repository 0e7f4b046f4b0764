/** In the status answer of an outside service while a stand-in plays it. */
export interface StandIn {
  stand_in?: boolean;
  /** A path of the backend: the page on which the user plays the service. */
  desk_url?: string;
}

/** A name that a stand-in gives, or under which it is shown. */
export const standInName = (name: string) => `${name}（模拟）`;

/** A record that a stand-in invents. */
export const standInTitle = (title: string) => `【模拟】${title}`;

/** Begins every text that fixed rules have written where no model is set up. */
export const SCRIPTED = "【演示】";

/** Such a text as it goes into a letter, which would take the label along: that stands beside it instead. */
export const partScripted = (text: string) =>
  text.startsWith(SCRIPTED)
    ? { text: text.slice(SCRIPTED.length), note: `${SCRIPTED}还没有设置 AI 模型，这段文字出自固定模板` }
    : { text, note: "" };
