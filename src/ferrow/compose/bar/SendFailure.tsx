import { useComposerState } from "../state/context";

/** Outlasts the toast, which has read it out: "Draft saved" alone would sound like a success. */
export function SendFailure() {
  const failure = useComposerState((state) => state.sendFailure);
  if (failure === undefined) return null;
  return <p className="wrap-anywhere shrink-0 bg-danger-soft px-3 py-2 text-danger text-sm">{failure}</p>;
}
