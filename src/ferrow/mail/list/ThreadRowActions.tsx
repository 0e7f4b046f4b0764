import { Archive, Star, Trash2, Zap } from "lucide-react";
import type { MouseEvent } from "react";
import { classes } from "@/core/ui/classes";
import { useOptimisticActions } from "../../core/actions/useOptimisticActions";
import { IconButton } from "../../core/kit/Button";
import { messages } from "../../locales";
import type { ThreadMarks } from "./row-rules";

interface ThreadRowActionsProps {
  threadId: string;
  folder: string;
  marks: ThreadMarks;
}

export function ThreadRowActions({
  threadId,
  folder,
  marks: { isStarred, isImportant },
}: ThreadRowActionsProps) {
  const actions = useOptimisticActions();
  const ids = [threadId];
  const only = (act: () => void) => (event: MouseEvent) => {
    event.stopPropagation();
    act();
  };
  return (
    <span className="thread-row-actions">
      <IconButton
        label={messages[isStarred ? "common.threadDisplay.unstar" : "common.threadDisplay.star"]()}
        onClick={only(() => actions.optimisticToggleStar(ids, !isStarred))}
      >
        <Star className={classes(isStarred && "fill-yellow-400 text-yellow-500")} />
      </IconButton>
      <IconButton
        label={messages["common.mail.toggleImportant"]()}
        onClick={only(() => actions.optimisticToggleImportant(ids, !isImportant))}
      >
        <Zap className={classes(isImportant && "fill-orange-400 text-orange-500")} />
      </IconButton>
      <IconButton
        label={messages["common.threadDisplay.archive"]()}
        onClick={only(() => actions.optimisticMoveThreadsTo(ids, folder, "archive"))}
      >
        <Archive />
      </IconButton>
      {folder !== "bin" && (
        <IconButton
          label={messages["common.actions.Bin"]()}
          onClick={only(() => actions.optimisticMoveThreadsTo(ids, folder, "bin"))}
        >
          <Trash2 className="text-danger" />
        </IconButton>
      )}
    </span>
  );
}
