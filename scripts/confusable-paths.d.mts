/**
 * Types the listing of files and the search for clashing names.
 */
export function listFiles(root: string): string[];
export function findConfusablePaths(files: string[]): string[];
