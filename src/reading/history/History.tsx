/*
 * Lets the user pick a period and a base date and shows the statistics for them. The choice, the
 * data, the error and the loading flag live in the reading store. A click does not fetch: it
 * changes the choice and clears the official data, and the effect sees that gap and loads.
 */
import { useEffect } from "react";
import { LoadingState, MomentField, Notice } from "@/core/ui";
import { Choices, QuietLine } from "../pieces";
import { baseTimeOf } from "../rules/official";
import { useReading, useReadingStore } from "../state/context";
import { Statistics } from "./Statistics";

const MODES = [
  { value: "weekly", text: "周" },
  { value: "monthly", text: "月" },
  { value: "annually", text: "年" },
  { value: "overall", text: "总计" },
] as const;

export function History() {
  const isConnected = useReading((state) => state.workspace?.connection.connected);
  return isConnected ? <ReadingStatsPanel /> : <QuietLine>连接微信读书后，可读取阅读与收听足迹。</QuietLine>;
}

function ReadingStatsPanel() {
  const { setState, loadOfficialData, resetOfficialData } = useReadingStore();
  const mode = useReading((state) => state.statsMode);
  const date = useReading((state) => state.statsDate);
  const data = useReading((state) => state.officialData);
  const error = useReading((state) => state.officialError);
  // Also after a reset, such as a click on the tab that is shown already.
  const isDue = useReading((state) => !state.officialData && !state.officialError && !state.officialLoading);
  // An error counts as an answer here, so a failed load is not repeated by itself. The retry
  // button just resets the official data, which makes a load due again.
  useEffect(() => {
    if (isDue) void loadOfficialData("stats", { mode, baseTime: baseTimeOf(date) });
  }, [isDue, loadOfficialData, mode, date]);

  // The choice is set before the reset, so the load that falls due afterwards asks for the new
  // period. After a click on 月, statsMode is "monthly" by the time the data is cleared.
  function choose(choice: { statsMode: typeof mode } | { statsDate: string }) {
    setState(choice);
    resetOfficialData();
  }

  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <Choices
          label="统计周期"
          options={MODES}
          value={mode}
          onChange={(statsMode) => choose({ statsMode })}
        />
        <div className="flex items-center gap-2 text-muted text-sm">
          历史周期
          <div className="w-44">
            <MomentField
              type="date"
              label="统计基准日期"
              value={date}
              disabled={mode === "overall"}
              onChange={(statsDate) => choose({ statsDate })}
            />
          </div>
        </div>
      </div>
      {error && (
        <Notice tone="danger" onRetry={resetOfficialData}>
          {error}
        </Notice>
      )}
      {data ? <Statistics data={data} mode={mode} /> : !error && <LoadingState label="正在读取统计…" />}
    </>
  );
}
