import { useEffect, useState } from "react";

const NOTICEABLE_MS = 500;

/** True once something goes on for long enough to be worth a word. */
export function useLasting(isGoingOn: boolean) {
  const [lasts, setLasts] = useState(false);
  useEffect(() => {
    if (!isGoingOn) return;
    const timer = setTimeout(() => setLasts(true), NOTICEABLE_MS);
    return () => {
      clearTimeout(timer);
      setLasts(false);
    };
  }, [isGoingOn]);
  return isGoingOn && lasts;
}
