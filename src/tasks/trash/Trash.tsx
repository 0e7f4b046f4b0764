import { Suspense } from "react";
import { useTasks } from "../state/TasksProvider";
import { later } from "../sync/later";

const TrashDialog = later(() => import("./TrashDialog"));

/** The deleted tasks, while they are looked at. */
export const Trash = () =>
  useTasks((state) => state.trashOpen) && (
    <Suspense>
      <TrashDialog />
    </Suspense>
  );
