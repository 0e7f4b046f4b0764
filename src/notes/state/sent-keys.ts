import { isRecord, isText } from "common/json";
import { newId } from "common/new-id";
import { sessionStore } from "@/core/storage";

/** A text that may have reached the server although no answer came. `place` is where it was written. */
interface Sent {
  key: string;
  text: string;
}

const isSent = (value: unknown): value is Sent => isRecord(value) && isText(value.key) && isText(value.text);

export const rememberKey = (place: string, sent: Sent) => sessionStore.writeJson(place, sent);

export const forgetKey = (place: string) => sessionStore.remove(place);

/** A new key, unless this is the second try of the text that got no answer. */
export function takeKey(place: string, text: string) {
  const sent = sessionStore.readJson(place, isSent);
  forgetKey(place);
  return sent?.text === text ? sent.key : newId();
}
