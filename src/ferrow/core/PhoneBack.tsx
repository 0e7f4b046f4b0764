import { useEffect } from "react";
import { guardHistory } from "@/core/ui/history-guard";
import { useIsMobile } from "@/core/ui/viewport";
import { closeCompose, isComposeOpen, readAddressKey, showThread, useFromAddress } from "./address";

const closeTop = () => (isComposeOpen() ? closeCompose() : showThread(null));

/** On a phone a mail covers the list, so the back gesture leads to the list and not out of the mailbox. */
export function PhoneBack() {
  const isPhone = useIsMobile();
  const coversList = useFromAddress(() => isComposeOpen() || readAddressKey("threadId") !== null);
  useEffect(() => {
    guardHistory(isPhone && coversList, closeTop);
  }, [isPhone, coversList]);
  return null;
}
