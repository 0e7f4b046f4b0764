/** For what Firefox alone does, where no feature tells of it. */
export const isFirefox = () => navigator.userAgent.includes("Firefox");
