/**
 * Types the move of a build, finished once old files are gone.
 */
export function putInPlace(built: string, place: string): Promise<void>;
