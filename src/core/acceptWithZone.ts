/**
 * An `Accept` that says on whose clock days are meant. Only for requests that speak of days: a browser takes 10 to 50 ms
 * to tell its zone for the first time.
 */
export const acceptWithZone = () => `*/*;zone=${Intl.DateTimeFormat().resolvedOptions().timeZone}`;
