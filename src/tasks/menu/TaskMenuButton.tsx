import { Ellipsis } from "lucide-react";
import type { MouseEvent } from "react";
import { IconButton, useIsMobile } from "@/core/ui";

/** Opens a task's menu on phones: not all of them take a long press for a right click. */
export const TaskMenuButton = ({ onOpen }: { onOpen(event: MouseEvent): void }) =>
  useIsMobile() && (
    <IconButton
      label="任务操作"
      aria-haspopup="menu"
      className="task-more"
      onClick={(event) => {
        event.stopPropagation();
        onOpen(event);
      }}
    >
      <Ellipsis size={16} className="text-faint" />
    </IconButton>
  );
