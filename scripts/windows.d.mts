/**
 * Types the helpers for Windows; `load` can replace the library's import.
 */
export function trimSettings(env: NodeJS.ProcessEnv): void;
export function adviceForLibrary(load?: () => Promise<unknown>): Promise<string | undefined>;
