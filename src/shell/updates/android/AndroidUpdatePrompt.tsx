import { type ComponentType, useEffect, useState } from "react";
import { isAndroidUpdatePluginAvailable } from "./plugin";

/** Offers a newer package of the Android app. No other host ever fetches the card. */
export function AndroidUpdatePrompt() {
  const [Card, setCard] = useState<ComponentType>();
  useEffect(() => {
    if (!isAndroidUpdatePluginAvailable()) return;
    // Without the card the app goes on as it is; the next start tries again.
    import("./AndroidUpdateCard").then((module) => setCard(() => module.default)).catch(() => {});
  }, []);
  return Card && <Card />;
}
