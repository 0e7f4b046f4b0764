import { useLateComponent } from "../../useLateComponent";
import { isAndroidUpdatePluginAvailable } from "./plugin";

/** Offers a newer package of the Android app. No other host ever fetches the card. */
export function AndroidUpdatePrompt() {
  const Card = useLateComponent(() => import("./AndroidUpdateCard"), isAndroidUpdatePluginAvailable());
  return Card && <Card />;
}
