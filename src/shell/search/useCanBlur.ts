import { useEffect, useState } from "react";
import { afterPaint } from "@/core/afterPaint";

/** By name, since `failIfMajorPerformanceCaveat` lets these pass. */
const SOFTWARE_RENDERER = /swiftshader|llvmpipe|basic render|software/i;

let known: boolean | undefined;

function hasGraphicsCard() {
  const context = document.createElement("canvas").getContext("webgl");
  if (!context) return false;
  const names = context.getExtension("WEBGL_debug_renderer_info");
  const renderer = context.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER);
  context.getExtension("WEBGL_lose_context")?.loseContext();
  return !SOFTWARE_RENDERER.test(renderer);
}

/**
 * Whether the whole window may be blurred. Without a graphics card (a remote desktop, a virtual machine) the processor
 * blurs it anew for every frame, some 200 ms each, and letters and hits wait for that.
 */
export function useCanBlur() {
  const [canBlur, setCanBlur] = useState(known ?? false);
  useEffect(
    () =>
      afterPaint(() => {
        known ??= hasGraphicsCard();
        setCanBlur(known);
      }),
    [],
  );
  return canBlur;
}
