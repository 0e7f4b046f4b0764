/*
 * A centred spinner that fades in after 100 ms, sparing quick loads a flash.
 */
import { Spinner } from "@/core/ui";

export const PageLoadingFallback = () => (
  <div className="flex h-full min-h-50 items-center justify-center text-accent transition-opacity delay-100 starting:opacity-0">
    <Spinner size={24} />
  </div>
);
