import { type ComponentType, useEffect, useState } from "react";
import { once } from "@/core/async/once";
import { PageLoadingFallback } from "./PageLoadingFallback";

interface Code<Props> {
  default: ComponentType<Props>;
}

interface Source<Props> {
  arrived?: Code<Props>;
  fetch(): Promise<Code<Props>>;
}

function Fetched<Props extends object>({ source, props }: { source: Source<Props>; props: Props }) {
  const [code, setCode] = useState(source.arrived);
  useEffect(() => {
    if (code) return;
    const fail = (error: unknown) =>
      setCode(() => {
        throw error;
      });
    source.fetch().then(setCode, fail);
  }, [code, source]);
  return code ? <code.default {...props} /> : <PageLoadingFallback />;
}

/**
 * A page whose code is fetched at its first showing, or ahead by `preload`. It takes the place of the page before it at
 * once, with a spinner until the code is there. Suspended, it would leave that page standing, and what somebody types
 * there would go with it; React would also hold back for 300 ms what follows the spinner.
 */
export function fetched<Props extends object>(load: () => Promise<Code<Props>>) {
  const source: Source<Props> = {
    fetch: once(async () => {
      source.arrived = await load();
      return source.arrived;
    }),
  };
  return Object.assign((props: Props) => <Fetched source={source} props={props} />, {
    preload: source.fetch,
  });
}
