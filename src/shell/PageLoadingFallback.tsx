import { Spinner } from "@/core/ui";

export const PageLoadingFallback = () => (
  <div className="flex h-full min-h-50 items-center justify-center text-accent">
    <Spinner size={24} />
  </div>
);
