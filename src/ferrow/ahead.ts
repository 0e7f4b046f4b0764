import "@/core/older-browsers";
import { askForMail } from "./core/rpc/askForMail";
import { paintTheme, storedTheme } from "./core/theme/resolve";

// Runs inside the host page, ahead of every file that it loads. A dark client must not begin with a white flash, and
// the mail is on its way while the scripts still are.
paintTheme(storedTheme());
askForMail();
