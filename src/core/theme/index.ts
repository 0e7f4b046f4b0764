export { ThemeProvider, useTheme } from "./ThemeProvider";
export type { ThemeMode } from "./theme";
