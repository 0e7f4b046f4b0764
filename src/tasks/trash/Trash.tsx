import { Suspense } from "react";
import { later } from "@/core/ui";
import { useTasks } from "../state/TasksProvider";

const TrashDialog = later(() => import("./TrashDialog"));

/** The deleted tasks, while they are looked at. */
export const Trash = () =>
  useTasks((state) => state.trashOpen) && (
    <Suspense>
      <TrashDialog />
    </Suspense>
  );
