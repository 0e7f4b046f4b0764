import type { CalendarEvent } from "common/tasks";
import { useEffect, useRef } from "react";
import { create } from "zustand";
import { useAuth } from "@/core/session";
import { useToast } from "@/core/ui";

interface Deletion {
  event: CalendarEvent;
  userId?: number;
  /** The moment at which the event can no longer come back, in milliseconds. */
  until: number;
}

/** Outlives the page: whoever comes back in time finds the undo again. */
const useDeletion = create<{ latest?: Deletion }>(() => ({}));

export function useDeletedEvent() {
  const { toast } = useToast();
  const userId = useAuth().user?.id;
  const latest = useDeletion((state) => state.latest);
  const closeMessage = useRef(() => {});
  // It promises an undo that only this page has.
  useEffect(() => () => closeMessage.current(), []);

  return {
    deletion: latest?.userId === userId ? latest : undefined,
    offerUndo(event: CalendarEvent) {
      useDeletion.setState({ latest: { event, userId, until: Date.now() + 10_000 } });
      closeMessage.current = toast("日程已删除，可在 10 秒内撤销", "success");
    },
    endUndo: () => useDeletion.setState({ latest: undefined }),
  };
}
