import { paintTheme, storedTheme } from "./resolve";

// Runs inside the host page, ahead of every file that it loads: a dark client must not begin with a white flash.
paintTheme(storedTheme());
