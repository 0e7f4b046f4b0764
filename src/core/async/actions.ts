import { useRef, useState } from "react";
import { messageOf } from "../messageOf";
import { useFocusThrough } from "../ui/modal-focus";
import { useToast } from "../ui/toast";

type Subject = string | number;

/**
 * What a button or a form does, once at a time. A failure is told in its own words, or else in the given ones: as a
 * toast, or with `inline` as `error`, for the caller to show.
 */
export function useAction(failure = "操作失败", { inline = false } = {}) {
  const toast = useToast();
  const [running, setRunning] = useState<{ subject?: Subject }>();
  const [error, setError] = useState("");
  // A second click can come before the render that disables the button.
  const isRunning = useRef(false);
  useFocusThrough(running !== undefined);

  /**
   * True when the work was done; false when it failed, or was left out because the last one still runs. Where several
   * rows share the action, `subject` names the one at work, as `busyWith`.
   */
  async function run(work: () => unknown, subject?: Subject): Promise<boolean> {
    if (isRunning.current) return false;
    isRunning.current = true;
    setRunning({ subject });
    setError("");
    try {
      await work();
      return true;
    } catch (reason) {
      (inline ? setError : toast.error)(messageOf(reason, failure));
      return false;
    } finally {
      isRunning.current = false;
      setRunning(undefined);
    }
  }

  return {
    run,
    isBusy: running !== undefined,
    busyWith: running?.subject,
    error,
    clearError: () => setError(""),
  };
}

/** For actions that may run side by side, such as those of a list's rows: no busy flag, only the toast of a failure. */
export function useAttempt() {
  const toast = useToast();
  return async (failure: string, work: () => unknown) => {
    try {
      await work();
    } catch (reason) {
      toast.error(messageOf(reason, failure));
    }
  };
}
