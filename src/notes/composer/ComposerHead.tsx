/*
 * Heads the composer with its title, a notice while speech is recognised and the draft's length.
 */
import { useNotes } from "../state/NotesProvider";

export function ComposerHead() {
  const recognizing = useNotes((state) => state.recognizing);
  // Counts UTF-16 units, spaces included, so an emoji such as 😀 adds 2.
  const length = useNotes((state) => state.draft.length);
  return (
    <div className="mb-1 flex shrink-0 items-center gap-3 text-faint text-xs">
      <span className="font-medium text-muted">记录此刻</span>
      {recognizing && (
        <span role="status" className="text-accent">
          正在语音识别…
        </span>
      )}
      {length > 0 && <span className="ml-auto tabular-nums">草稿已保留 · {length} 字</span>}
    </div>
  );
}
