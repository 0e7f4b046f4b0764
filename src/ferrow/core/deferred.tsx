import { Component, type ComponentType, createElement, type ReactNode, useEffect, useState } from "react";
import { once } from "@/core/async/once";
import { isServerThere } from "@/core/host/connection";
import { Failed } from "./kit/states";

/** With the server there, a missing file went away with an update: only a reload brings what has taken its place. */
const reasonOfFailure = async () => ((await isServerThere()) ? "outdated" : "failed");

/**
 * A piece whose code is fetched at its first showing, or ahead by `prefetch`. Unlike React's own lazy pieces it shows
 * without a pause once the code is there, and a fetch that failed stays inside it and can be tried again.
 */
export function deferred<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  waiting?: ReactNode,
) {
  let Arrived: ComponentType<Props> | undefined;
  const fetchOnce = once(async () => {
    Arrived = await load();
  });

  // biome-ignore lint/correctness/noComponentHookFactories: each piece is made once, when its module loads
  function Deferred(props: Props) {
    const [state, setState] = useState(Arrived ? "there" : "loading");
    useEffect(() => {
      if (state !== "loading") return;
      fetchOnce().then(
        () => setState("there"),
        async () => setState(await reasonOfFailure()),
      );
    }, [state]);
    if (Arrived) return createElement(Arrived, props);
    if (state === "failed")
      return <Failed onRetry={() => setState("loading")}>加载失败，请检查网络后重试</Failed>;
    if (state === "outdated")
      return (
        <Failed retry="重新载入" onRetry={() => location.reload()}>
          邮箱已更新，重新载入后即可继续
        </Failed>
      );
    return waiting;
  }

  return Object.assign(Deferred, { prefetch: () => void fetchOnce().catch(() => {}) });
}

/** Keeps a piece that throws from taking the whole client with it. */
export class Contained extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false };
  static getDerivedStateFromError = () => ({ hasFailed: true });

  override render() {
    if (!this.state.hasFailed) return this.props.children;
    return <Failed onRetry={() => this.setState({ hasFailed: false })}>这里暂时无法显示</Failed>;
  }
}
