import { Suspense } from "react";
import { useTasks } from "../state/TasksProvider";
import { later } from "../sync/later";

const OpenTaskMenu = later(() => import("./OpenTaskMenu"));

/** The context menu of a task. */
export const TaskMenu = () =>
  useTasks((state) => state.taskMenu !== null) && (
    <Suspense>
      <OpenTaskMenu />
    </Suspense>
  );
