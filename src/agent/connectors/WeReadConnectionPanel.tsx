/*
 * Lets the user connect, sync and disconnect a WeRead account, showing one of two views by the
 * connection's connected flag. The connection held by load is the shared state: connecting and
 * disconnecting put the server's answer straight into it, while a sync has it read again. These
 * operations go through act, which gives each a name for the busy marks and a message for its
 * failure. Typed or pasted text has to pass extractWeReadAuthCode before it is sent.
 */
import { WEREAD_CODE_PREFIX } from "common/reading";
import { CircleCheck, RefreshCw } from "lucide-react";
import { useState } from "react";
import { Link } from "react-router";
import { api, fresh } from "@/core/api";
import { useAction, useAttempt, useFailureToast, useLoad } from "@/core/async";
import {
  Button,
  buttonLook,
  FailedState,
  Field,
  isComposing,
  LoadingState,
  Notice,
  StandInNotice,
  TextInput,
  useToast,
} from "@/core/ui";
import { extractWeReadAuthCode } from "./extractWeReadAuthCode";
import { PanelSection, ServiceLink } from "./panel-pieces";

const readConnection = () => fresh(api.reading.connection);

export function WeReadConnectionPanel() {
  const toast = useToast();
  const attempt = useAttempt();
  const load = useLoad("connection", readConnection, { failure: "读取微信读书连接失败" });
  useFailureToast(load.error);
  const { run, isBusy, busyWith } = useAction();
  const [typed, setTyped] = useState("");
  const connection = load.data;

  const act = (name: string, failure: string, work: () => Promise<void>) =>
    run(() => attempt(failure, work), name);

  const connect = (text: string) =>
    act("connect", "连接失败", async () => {
      // The text may hold more than the code: a match starts at WEREAD_CODE_PREFIX and ends before
      // the first white space, quote or angle bracket, so the prefix followed by "ab12> rest"
      // gives the prefix and ab12. Without a match the result is empty, and the throw stops the
      // work before the server is asked.
      const code = extractWeReadAuthCode(text);
      if (!code) throw new Error("没有找到有效的微信读书授权码");
      load.set(await api.reading.connect(code));
      // Reached only after the server has accepted the call, so a failed attempt leaves the typed
      // text in place to be corrected.
      setTyped("");
      toast.success("微信读书连接成功");
    });

  async function connectFromClipboard() {
    try {
      // connect is not awaited, so this catch answers for reading the clipboard alone; a missing
      // or refused code is reported under connect's own failure message.
      connect(await navigator.clipboard.readText());
    } catch {
      toast.error("无法读取剪贴板，请在下方手动粘贴授权码");
    }
  }

  const disconnect = () =>
    act("disconnect", "断开失败", async () => {
      if (!window.confirm("断开后会保留已经同步的书籍和笔记，确定继续吗？")) return;
      load.set(await api.reading.disconnect());
      toast.success("已断开微信读书");
    });

  const sync = () =>
    act("sync", "同步失败", async () => {
      const { books } = await api.reading.syncShelf().catch(async (error) => {
        // The code may have expired: the panel must not go on saying "已连接".
        await readConnection().then(load.set, () => {});
        // Thrown again so that the failed sync still reaches attempt and skips the success toast.
        // A failure of the re-read above is swallowed, or it would take the place of this error.
        throw error;
      });
      // The sync's answer is used only for its book count, so the new sync time has to come from
      // another read.
      await load.reload();
      toast.success(`同步完成，共 ${books} 本书`);
    });

  if (load.isLoading) return <LoadingState label="正在读取连接状态…" />;
  if (!connection) return <FailedState message={`连接状态读取失败：${load.error}`} onRetry={load.reload} />;

  const connected = (
    <div className="flex flex-wrap items-center gap-3 rounded-lg border border-line p-4">
      <div className="min-w-0 flex-1 basis-48">
        <p className="flex items-center gap-1.5 font-medium text-success">
          <CircleCheck size={16} />
          已连接
        </p>
        <p className="text-muted text-sm">
          {connection.last_sync_at ? `上次同步：${connection.last_sync_at}` : "尚未同步书架"}
        </p>
      </div>
      <div className="flex flex-wrap gap-2">
        <Button
          kind="primary"
          icon={<RefreshCw size={14} />}
          busy={busyWith === "sync"}
          disabled={isBusy}
          onClick={sync}
        >
          立即同步
        </Button>
        <Link to="/reading" className={buttonLook()}>
          打开书架
        </Link>
        <Button kind="danger" disabled={isBusy} onClick={disconnect}>
          断开连接
        </Button>
      </div>
    </div>
  );

  const unconnected = (
    <>
      <div className="rounded-lg bg-panel p-4">
        <h4 className="font-medium">扫码授权，只需两步</h4>
        <p className="text-muted text-sm">先打开微信读书官方授权页扫码并复制授权码，再回到这里一键连接。</p>
        <div className="mt-3 flex flex-wrap gap-2">
          {connection.desk_url && <ServiceLink to={connection.desk_url}>打开官方授权页</ServiceLink>}
          <Button kind="primary" disabled={isBusy} onClick={connectFromClipboard}>
            已复制，立即连接
          </Button>
        </div>
      </div>
      <div className="flex items-end gap-2">
        <Field label="手动粘贴授权码" className="min-w-0 flex-1">
          {(ids) => (
            <TextInput
              {...ids}
              type="password"
              autoComplete="one-time-code"
              placeholder={`${WEREAD_CODE_PREFIX} 开头的授权码`}
              value={typed}
              onChange={(event) => setTyped(event.target.value)}
              onKeyDown={(event) => {
                // Enter pressed during input-method composition belongs to the composition and
                // must not submit. This path does not pass the button's disabled test, so blank
                // text gets as far as connect, which rejects it for want of a code.
                if (event.key === "Enter" && !isComposing(event)) connect(typed);
              }}
            />
          )}
        </Field>
        <Button
          busy={busyWith === "connect"}
          disabled={isBusy || !typed.trim()}
          onClick={() => connect(typed)}
        >
          连接
        </Button>
      </div>
    </>
  );

  return (
    <div className="space-y-5">
      <StandInNotice label="微信读书" status={connection} />
      <PanelSection title="微信读书连接" text="同步书架、阅读进度、划线和想法；授权码加密保存在当前账号。">
        {connection.last_error && (
          <Notice tone="warning" title="上次同步未完成">
            {connection.last_error}
          </Notice>
        )}
        {connection.connected ? connected : unconnected}
      </PanelSection>
    </div>
  );
}
