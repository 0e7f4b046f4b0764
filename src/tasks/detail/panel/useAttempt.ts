import { messageOf } from "@/core/messageOf";
import { useToast } from "@/core/ui";

/** Runs an action. A failure is shown in its own words, or else in the given ones. */
export function useAttempt() {
  const toast = useToast();
  return async (failure: string, action: () => Promise<void>) => {
    try {
      await action();
    } catch (error) {
      toast.error(messageOf(error, failure));
    }
  };
}
