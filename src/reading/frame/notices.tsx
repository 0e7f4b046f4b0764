/*
 * Shows what the reading page has to say about its connection and its last error, and the
 * invitation to connect an account. The notices read both from the reading store and hand a retry
 * back to it, while the panel depends on its one prop alone.
 */
import { Link } from "react-router";
import { buttonLook, classes, Notice, StandInNotice } from "@/core/ui";
import { CONNECT_PATH } from "../rules/links";
import { useReading, useReadingStore } from "../state/context";

export function PageNotices() {
  const { retry } = useReadingStore();
  const error = useReading((state) => state.pageError);
  // Undefined while there is no workspace; StandInNotice is rendered all the same and gets that
  // undefined.
  const connection = useReading((state) => state.workspace?.connection);
  return (
    <>
      <StandInNotice label="微信读书" status={connection} />
      {error && (
        <Notice tone="danger" onRetry={retry}>
          {error}
        </Notice>
      )}
    </>
  );
}

export const ConnectPanel = ({ isCompact }: { isCompact: boolean }) => (
  <section
    className={classes(
      "flex gap-3 rounded-lg border border-line",
      isCompact
        ? "flex-wrap items-center justify-between px-4 py-3"
        : "flex-col items-center px-6 py-10 text-center",
    )}
  >
    <div>
      <h2 className={classes("font-medium", !isCompact && "mb-1 text-lg")}>连接你的微信读书</h2>
      <p className="text-muted text-sm">授权后，同步书架、历史笔记、阅读进度与足迹，继续在微信读书阅读。</p>
    </div>
    <Link to={CONNECT_PATH} className={buttonLook("primary")}>
      前往连接微信读书
    </Link>
  </section>
);
