import { ScrollArea, Separator, Skeleton } from "../../core/kit/display";

const Paragraph = ({ widths }: { widths: number[] }) => (
  <div className="space-y-2">
    {widths.map((width) => (
      <Skeleton key={width} className="h-4" style={{ width: `${width}%` }} />
    ))}
  </div>
);

const MessageSkeleton = () => (
  <div className="space-y-4 p-4 md:px-6">
    <div className="flex items-center gap-3">
      <Skeleton className="size-10" />
      <div className="grid flex-1 grid-cols-[6rem_8rem] items-center gap-2">
        <Skeleton className="h-5" />
        <Skeleton className="h-4" />
        <Skeleton className="h-3" />
        <Skeleton className="h-3 w-16" />
      </div>
      <Skeleton className="size-6" />
    </div>
    <Separator />
    <Paragraph widths={[100, 90, 95]} />
    <Paragraph widths={[88, 92, 85]} />
  </div>
);

/** Shows only when the wait is long enough to be noticed. */
export const ThreadSkeleton = () => (
  <ScrollArea aria-busy className="mt-12 flex-1 transition-opacity delay-100 starting:opacity-0">
    <div className="mx-auto max-w-240">
      <MessageSkeleton />
      <Separator />
      <MessageSkeleton />
      <Separator />
      <MessageSkeleton />
    </div>
  </ScrollArea>
);
