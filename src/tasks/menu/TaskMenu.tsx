import { Suspense } from "react";
import { later } from "@/core/ui";
import { useTasks } from "../state/TasksProvider";

const OpenTaskMenu = later(() => import("./OpenTaskMenu"));

/** The context menu of a task. */
export const TaskMenu = () =>
  useTasks((state) => state.taskMenu !== null) && (
    <Suspense>
      <OpenTaskMenu />
    </Suspense>
  );
