import { ArrowLeft, Check, RefreshCw, Trash2 } from "lucide-react";
import { useState } from "react";
import { Link } from "react-router";
import { Button, buttonLook, classes, Notice, PageHeading } from "@/core/ui";
import { ClearUsageDialog } from "./ClearUsageDialog";
import { AudienceFigures } from "./figures";
import { ReportBody } from "./ReportBody";
import { ReportFoot, ReportHead } from "./report-frames";
import { AggregateScope, RecordingSettings } from "./scope-blocks";
import { useUsage } from "./useUsage";
import { AGGREGATE, PERSONAL } from "./wordings";

export default function UsageInsightsPage({ aggregate = false }: { aggregate?: boolean }) {
  const usage = useUsage(aggregate);
  const [isAsking, setIsAsking] = useState(false);
  const { report, isLoading, running, message, error } = usage;
  const wording = aggregate ? AGGREGATE : PERSONAL;
  const isBusy = isLoading || running !== undefined;

  return (
    <div
      className={classes(
        "@container mx-auto flex max-w-5xl flex-col gap-4 p-4 md:p-6",
        // Room for the round button, which the console does not have.
        !aggregate && "max-md:pb-24",
      )}
    >
      <Link to={wording.back.to} className={classes(buttonLook("quiet", "sm"), "-my-2 -ml-2 self-start")}>
        <ArrowLeft size={14} />
        {wording.back.label}
      </Link>
      <header className="flex items-end justify-between gap-3">
        <PageHeading kicker={wording.kicker} title={wording.title} isInPhoneBar={!aggregate}>
          {wording.purpose}
        </PageHeading>
        <Button
          aria-label="刷新使用报告"
          icon={<RefreshCw size={14} className={classes(isLoading && "animate-spin")} />}
          disabled={isBusy}
          onClick={usage.reload}
        >
          刷新
        </Button>
      </header>

      {aggregate ? <AggregateScope /> : <RecordingSettings usage={usage} />}
      {message && (
        <Notice tone="success" icon={<Check size={14} />}>
          {message}
        </Notice>
      )}
      {error && !isAsking && (
        <Notice
          tone="danger"
          action={
            <Button size="sm" disabled={isBusy} onClick={usage.reload}>
              重新加载
            </Button>
          }
        >
          {error}
        </Notice>
      )}

      <ReportHead usage={usage} title={wording.report} />
      {aggregate && report && <AudienceFigures summary={report.summary} />}
      <ReportBody usage={usage} wording={wording} />

      <ReportFoot label={wording.closing} notes={report?.notes}>
        {!aggregate && (
          <Button
            kind="danger"
            icon={<Trash2 size={14} />}
            disabled={!usage.settings || isBusy}
            onClick={() => {
              usage.forgetActionError();
              setIsAsking(true);
            }}
          >
            清除所有使用记录
          </Button>
        )}
      </ReportFoot>
      {isAsking && (
        <ClearUsageDialog
          busy={running === "clear"}
          error={usage.actionError}
          onCancel={() => setIsAsking(false)}
          onConfirm={async () => (await usage.clear()) && setIsAsking(false)}
        />
      )}
    </div>
  );
}
