import { type ComponentType, createElement, use } from "react";

export interface PageProps {
  /** The usage report covers all users. */
  aggregate?: boolean;
}

export type Page = ComponentType<PageProps> & {
  /** Fetches the page's code ahead of its first showing. */
  preload?: () => Promise<unknown>;
};

/** A page whose code is fetched once, by whoever asks first. A page that is there already shows at once. */
export function page(load: () => Promise<{ default: ComponentType<PageProps> }>) {
  let code: Promise<ComponentType<PageProps>> | undefined;
  let failed = false;
  let asked = false;

  function fetchCode() {
    failed = false;
    const fetching = load().then((module) => module.default);
    fetching.then(
      // React reads these two on a promise, and then shows a settled one at once instead of suspending.
      (value) => Object.assign(fetching, { status: "fulfilled", value }),
      () => {
        failed = true;
      },
    );
    code = fetching;
    return fetching;
  }

  function codeToShow() {
    // A fetch ahead of time that failed says nothing about the network now.
    if (failed && !asked) fetchCode();
    asked = true;
    return code ?? fetchCode();
  }

  return Object.assign((props: PageProps) => createElement(use(codeToShow()), props), {
    preload: () => (code && !failed ? code : fetchCode()),
  });
}
