/*
 * Guides the user through connecting Feishu and then shows what can be synchronised.
 * FeishuSettings creates the one connection object and passes it down, so the steps, the
 * automations and the module list all work on the same loaded data. ConnectionArea picks the view
 * from that data: loading, failure, creating the app, authorising, or the settings of a connected
 * account.
 */
import { CircleCheck, Sparkles } from "lucide-react";
import { Button, LoadingState, Notice, StandInNotice } from "@/core/ui";
import { SettingsBlockHeader } from "../SettingsBlockHeader";
import { SettingsGroupCard } from "../SettingsGroupCard";
import { CalendarAutomation } from "./CalendarAutomation";
import { ModuleSection } from "./ModuleSection";
import { TaskAutomation } from "./TaskAutomation";
import { type FeishuConnection, feishuName, useFeishuConnection } from "./useFeishuConnection";

/** Asks for an authorisation, and then for the user's word that they have given it. */
function AuthoriseButton({ connection, isUpdate }: { connection: FeishuConnection; isUpdate?: boolean }) {
  const { awaited, isBusy, authorise, confirm } = connection;
  // With isUpdate the same two steps renew the permissions of an account that is already
  // connected; only the wording and the weight of the first button differ.
  const [ask, done] = isUpdate
    ? ["更新飞书授权权限", "我已完成权限更新"]
    : ["授权读取我的飞书内容", "我已完成授权"];
  // Opening Feishu's page sets awaited, which swaps the button for the one that confirms. It stays
  // that way until confirm succeeds, so a confirmation that came too early can be repeated.
  return awaited === "authorisation" ? (
    <Button kind="primary" busy={isBusy} onClick={confirm}>
      {isBusy ? "正在确认…" : done}
    </Button>
  ) : (
    <Button kind={isUpdate ? "plain" : "primary"} busy={isBusy} onClick={authorise}>
      {isBusy ? "正在生成授权链接…" : ask}
    </Button>
  );
}

function ConnectionArea({ connection }: { connection: FeishuConnection }) {
  const { load, awaited, isBusy, createApp } = connection;
  if (load.isLoading) return <LoadingState label="正在读取飞书连接状态" />;
  // An error wins over data that may still be there, and reloading is the way out of it.
  if (load.error || !load.data) {
    return (
      <div className="p-4">
        <Notice tone="danger" action={<Button onClick={load.reload}>重试连接状态</Button>}>
          {load.error}
        </Notice>
      </div>
    );
  }

  const { status, choices } = load.data;
  // Both are tested because they can disagree. A recheck replaces the status alone, so an expired
  // authorisation leads back here while the old choices are still loaded; likewise a status may
  // say authorised before the choices have been read.
  if (!status.authorized || !choices) {
    return (
      <div className="space-y-3 p-4">
        {status.configured && awaited && (
          <p className="text-muted text-sm">请在刚打开的飞书页面完成授权，然后点击下方按钮。</p>
        )}
        {status.configured ? (
          <AuthoriseButton connection={connection} />
        ) : (
          <Button kind="primary" busy={isBusy} onClick={createApp}>
            {isBusy ? "等待飞书确认…" : "创建我的飞书 CLI 应用"}
          </Button>
        )}
      </div>
    );
  }

  return (
    <>
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1 p-4">
        <p className="flex items-center gap-1.5 font-medium text-success">
          <CircleCheck size={16} />
          已连接：{feishuName(status.name)}
        </p>
        {status.app_id && <p className="text-faint text-sm">专属 App ID：{status.app_id}</p>}
      </div>
      <CalendarAutomation automation={choices.calendar} connection={connection} />
      <TaskAutomation automation={choices.tasks} connection={connection} />
      <ModuleSection selection={choices.selection} connection={connection} />
      <div className="space-y-2 p-4">
        <AuthoriseButton connection={connection} isUpdate />
        <p className="text-faint text-xs">首次开启日历、任务、文档或会议纪要后，请更新一次授权权限。</p>
      </div>
    </>
  );
}

export default function FeishuSettings() {
  // Called once for the whole page: a second call would have its own awaited step and its own
  // polling.
  const connection = useFeishuConnection();
  return (
    <div className="space-y-4">
      <StandInNotice label="飞书" status={connection.load.data?.status} />
      <SettingsBlockHeader
        icon={Sparkles}
        title="飞书 AI 配置"
        desc="在这里选择软件可以同步的飞书内容。每个项目账号使用独立应用和独立授权，互不共享。"
      />
      <SettingsGroupCard>
        <div className="divide-y divide-line">
          <header className="p-4">
            <h3 className="font-semibold text-lg">我的飞书 CLI</h3>
            <p className="text-muted text-sm">连接后按模块选择同步范围；未勾选的内容，软件和 AI 均不可访问</p>
          </header>
          <ConnectionArea connection={connection} />
          <p className="px-4 py-3 text-faint text-xs">
            配置仅属于当前项目账号；其他用户登录后需要创建并授权自己的飞书 CLI。
          </p>
        </div>
      </SettingsGroupCard>
    </div>
  );
}
