import "@/core/older-browsers";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { HashRouter } from "react-router";
import "./index.css";
import { keepUndoInDialogs } from "@/core/keepUndoInDialogs";
import { refuseStrayClicks } from "@/core/refuseStrayClicks";
import { refuseStrayFiles } from "@/core/refuseStrayFiles";
import { scheduleVersionChecks } from "@/core/updates/web-update";
import { writeOnAfterPress } from "@/core/writeOnAfterPress";
import { fetchFirstScreen } from "@/shell/first-screen";
import { reportWhenVisible } from "@/shell/renderer-ready";
import { App } from "./shell/App";
import { expectStyles } from "./shell/recovery/expectStyles";

async function start(root: HTMLElement) {
  expectStyles();
  refuseStrayClicks();
  refuseStrayFiles();
  keepUndoInDialogs();
  writeOnAfterPress();
  // Tells the start-up watchdog that the client runs: from here on it sees to its own missing files.
  root.innerHTML = '<p role="status"></p>';
  scheduleVersionChecks();

  // React holds back for 300 ms what follows a spinner, so a short wait without one shows the page sooner.
  await Promise.race([fetchFirstScreen(), new Promise((resolve) => setTimeout(resolve, 300))]);

  createRoot(root).render(
    <StrictMode>
      <HashRouter>
        <App />
      </HashRouter>
    </StrictMode>,
  );
  reportWhenVisible(root);
}

start(document.getElementById("root") as HTMLElement);
