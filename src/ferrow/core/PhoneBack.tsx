import { useEffect, useEffectEvent } from "react";
import { guardHistory } from "@/core/ui/history-guard";
import { useIsMobile } from "@/core/ui/viewport";
import { closeCompose, isComposeOpen, showThread, useAddressKey, useFromAddress } from "./address";

/** What covers the page, the last opened on top. */
const covers: (() => void)[] = [];
const guard = () => guardHistory(covers.length > 0, () => covers.at(-1)?.());

/** On a phone the back gesture closes what covers the page, and leaves the page only then. */
export function usePhoneBack(isOpen: boolean, onClose: () => void) {
  const isCovering = useIsMobile() && isOpen;
  const close = useEffectEvent(onClose);
  useEffect(() => {
    if (!isCovering) return;
    const cover = () => close();
    covers.push(cover);
    guard();
    return () => {
      covers.splice(covers.indexOf(cover), 1);
      guard();
    };
  }, [isCovering]);
}

export function PhoneBack() {
  usePhoneBack(useAddressKey("threadId") !== null, () => showThread(null));
  usePhoneBack(useFromAddress(isComposeOpen), closeCompose);
  return null;
}
