import { act, createElement } from "react";
import { createRoot } from "react-dom/client";
import { vi } from "vitest";

function Probe({ onRender }: { onRender(): void }) {
  onRender();
  return null;
}

/** Runs a hook in a component that draws nothing, which React can do without a browser. */
export async function renderHook<Props, Result>(callHook: (props: Props) => Result, props: Props) {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  vi.stubGlobal(
    "window",
    Object.assign(globalThis.window ?? new EventTarget(), { HTMLIFrameElement: class {} }),
  );
  vi.stubGlobal("document", globalThis.document ?? { activeElement: null, body: {} });
  const container = Object.assign(new EventTarget(), { nodeType: 1, tagName: "DIV", ownerDocument: null });
  const root = createRoot(container as unknown as Element);
  /** What each render gave, oldest first. */
  const renders: Result[] = [];
  const render = (given: Props) =>
    act(async () => root.render(createElement(Probe, { onRender: () => renders.push(callHook(given)) })));
  await render(props);
  return {
    renders,
    get now() {
      return renders.at(-1) as Result;
    },
    render,
    unmount: () => act(async () => root.unmount()),
  };
}

/** Does something, and lets React and settled promises follow. */
export const step = (change: () => unknown) => act(async () => void change());
