import { Suspense } from "react";
import { useTasks } from "../state/TasksProvider";
import { later } from "../sync/later";

const CommandPalette = later(() => import("./CommandPalette"));

/** Opens and closes by its key. */
export const Palette = () =>
  useTasks((state) => state.paletteOpen) && (
    <Suspense>
      <CommandPalette />
    </Suspense>
  );
