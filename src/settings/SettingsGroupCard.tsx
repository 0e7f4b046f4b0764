import type { ReactNode } from "react";
import { classes } from "@/core/ui";

/** Groups rows of settings. With `darkMode` it can be dark on a light page and the other way round. */
export const SettingsGroupCard = ({ darkMode, children }: { darkMode?: boolean; children: ReactNode }) => (
  <div
    className={classes(
      darkMode !== undefined && (darkMode ? "dark" : "light"),
      "overflow-hidden rounded-lg border border-line bg-raised text-ink",
    )}
  >
    {children}
  </div>
);
