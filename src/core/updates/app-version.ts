/** The version of the running build, as the host page names it. */
export const getAppVersion = () =>
  document.querySelector<HTMLMetaElement>('meta[name="app-version"]')?.content || undefined;
