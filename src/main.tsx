import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { HashRouter } from "react-router";
import "./index.css";
import { App } from "./shell/App";
import { fetchFirstScreen } from "./shell/firstScreen";
import { expectStyles } from "./shell/recovery/expectStyles";
import { reportWhenVisible } from "./shell/rendererReady";
import { scheduleVersionChecks } from "./shell/updates/webUpdate";

async function start(root: HTMLElement) {
  expectStyles();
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
