/**
 * Types the search for a browser, whose system and file check can be replaced.
 */
export function findChromium(
  system?: { platform: string; env: Record<string, string | undefined> },
  exists?: (path: string) => boolean,
): string | undefined;
export function launchOptions(): { executablePath: string | undefined; args: string[] };
export function installChromium(): void;
