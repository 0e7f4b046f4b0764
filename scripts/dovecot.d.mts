/**
 * Types the mail server's lookup, which gives a path or a reason.
 */
export function findDovecot(): { path?: string; missing?: string };
export function installDovecot(): void;
