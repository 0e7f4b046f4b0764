import { useEffect } from "react";
import { useToast } from "@/core/ui";

/** Tells of a load's failure once. */
export function useFailureToast(error: string) {
  const tell = useToast().error;
  useEffect(() => {
    if (error) tell(error);
  }, [error, tell]);
}
