/*
 * Loads all data of the dashboard in one go and hands each section its share. The sections fetch
 * nothing themselves, so the refresh button and the retry button both call the same `reload`.
 */
import { RefreshCw } from "lucide-react";
import { useLoad } from "@/core/async";
import { Button, FailedState, LoadingState } from "@/core/ui";
import { AdminPage } from "../frames";
import { AuditSummary } from "./AuditSummary";
import { ConfigurationLinks } from "./ConfigurationLinks";
import { loadDashboard } from "./loadDashboard";
import { NewestUsers } from "./NewestUsers";
import { Totals } from "./Totals";
import { UserGrowth } from "./UserGrowth";

export default function DashboardPage() {
  const { data, isLoading, error, reload } = useLoad("dashboard", loadDashboard, {
    failure: "管理数据加载失败",
  });
  if (isLoading) return <LoadingState label="加载中..." />;
  // Reached when loading has ended without data, so `error` has the reason.
  if (!data)
    return (
      <FailedState title="管理仪表盘暂时无法加载" message={error} retryLabel="重新加载" onRetry={reload} />
    );
  // The audit carries its own error inside `data.audit`, so its failure leaves the other sections
  // standing.
  return (
    <AdminPage
      title="仪表盘"
      note="系统概览与数据统计"
      action={
        <Button icon={<RefreshCw size={14} />} onClick={reload}>
          刷新
        </Button>
      }
    >
      <ConfigurationLinks />
      <Totals stats={data.stats} />
      <div className="grid gap-4 lg:grid-cols-2">
        <UserGrowth points={data.stats.user_growth} />
        <NewestUsers users={data.newestUsers} />
      </div>
      <AuditSummary {...data.audit} />
    </AdminPage>
  );
}
