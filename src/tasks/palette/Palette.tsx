/*
 * Mounts the command palette while the store's paletteOpen is true, and shows nothing until its
 * separately loaded code arrives.
 */
import { Suspense } from "react";
import { later } from "@/core/ui";
import { useTasks } from "../state/TasksProvider";

const CommandPalette = later(() => import("./CommandPalette"));

/** Opens and closes by its key. */
export const Palette = () =>
  useTasks((state) => state.paletteOpen) && (
    <Suspense>
      <CommandPalette />
    </Suspense>
  );
