import { useEffect } from "react";
import { useToast } from "../ui/toast";

/** Tells of a load's failure once. */
export function useFailureToast(error: string) {
  const tell = useToast().error;
  useEffect(() => {
    if (error) tell(error);
  }, [error, tell]);
}
