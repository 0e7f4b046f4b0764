import type { ReactNode } from "react";
import { classes } from "@/core/ui";

/** Groups rows of settings. It can be dark on a light page and the other way round, with all that it holds. */
export const SettingsGroupCard = ({ darkMode, children }: { darkMode: boolean; children: ReactNode }) => (
  <div
    className={classes(
      darkMode ? "dark" : "light",
      "overflow-hidden rounded-lg border border-line bg-raised text-ink",
    )}
  >
    {children}
  </div>
);
