import { createLocalCopy } from "../preferences/local-copy";
import { storedUser } from "../session/stored-session";
import { isDarkNow, readTheme } from "./theme";

// Runs inside the host page, ahead of every file that it loads: a dark client must not begin with a white flash.
const preferences = createLocalCopy(storedUser()?.id ?? null).read();
const theme = readTheme((key, fallback) => preferences[key] ?? fallback);
document.documentElement.classList.toggle("dark", isDarkNow(theme));
