import { toast } from "sonner";

/** A mail server may take a mail for some of its recipients and refuse the others. */
export function tellRejected({ rejected }: { rejected: string[] }) {
  if (rejected.length > 0) toast.error(`Not delivered to ${rejected.join(", ")}`, { duration: 10_000 });
}
