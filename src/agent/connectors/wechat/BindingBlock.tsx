/*
 * Shows where the binding between a WeChat user and the current account stands, as one of three
 * views: server not configured, bound, or not yet bound. It keeps no state: the status and the
 * collector come in as props, and the buttons call the collector's operations. When its polling
 * finds the binding made, the changed status moves the display from the unbound view to the bound
 * one.
 */
import type { WeChatCollectorStatus } from "common/connectors";
import { CircleCheck, Copy } from "lucide-react";
import { copyText } from "@/core/format";
import { Button, IconButton, Notice, Spinner, useToast } from "@/core/ui";
import { ServiceLink } from "../panel-pieces";
import type { WeChatCollector } from "./useWeChatCollector";

interface BindingProps {
  status: WeChatCollectorStatus;
  collector: WeChatCollector;
}

/**
 * Gives back a function that copies a text and then shows the given message. A refused copy ends
 * in a toast too, so callers need not handle the promise.
 */
function useCopy() {
  const toast = useToast();
  return (text: string, done: string) =>
    copyText(text).then(
      () => toast.success(done),
      () => toast.error("复制失败，请手动复制"),
    );
}

function NotConfigured({ status }: Pick<BindingProps, "status">) {
  const copy = useCopy();
  // A full callback_url wins. Without one, callback_path is joined to this page's own origin, so
  // it has to begin with a slash.
  const address = status.callback_url || location.origin + status.callback_path;
  return (
    <Notice tone="warning" title="功能代码已就绪，等待会话内容存档开通">
      管理员需要在企业微信“会话内容存档”中配置Kelvadore小助手、可信 IP、加密公钥和事件服务器。Secret
      与私钥只保存在服务器，不写入软件数据库。
      <div className="mt-2 flex items-center gap-2 rounded-md bg-raised pl-3">
        <code className="min-w-0 flex-1">{address}</code>
        <IconButton label="复制回调地址" onClick={() => copy(address, "回调地址已复制")}>
          <Copy size={14} />
        </IconButton>
      </div>
    </Notice>
  );
}

const Bound = ({ status: { binding }, collector }: BindingProps) => (
  <div className="flex items-center gap-3 rounded-lg border border-line p-4">
    <div className="min-w-0 flex-1">
      <p className="flex items-center gap-1.5 font-medium text-success">
        <CircleCheck size={16} />
        微信已绑定
      </p>
      <p className="text-muted text-sm">
        {binding.wechat_id_hint} · {binding.bound_at ? `绑定于 ${binding.bound_at}` : "可以开始发送内容"}
      </p>
    </div>
    <Button
      kind="danger"
      busy={collector.busyWith === "disconnect"}
      disabled={collector.isBusy}
      onClick={collector.unbind}
    >
      解除绑定
    </Button>
  </div>
);

/**
 * Works in two stages. Without a code it offers the button that creates one; with a code the
 * button gives way to the command to send and a waiting line, while the collector goes on asking
 * for the result.
 */
function Unbound({ status, collector }: BindingProps) {
  const copy = useCopy();
  const { account_name, account_qr_url, contact_url, todo_assistant } = status;
  const { code, isBusy, busyWith, createCode } = collector;
  const hasAssistants = status.channel === "wecom_archive";
  // The second assistant is named in step 1 only on the wecom_archive channel and once it is
  // configured; otherwise this is empty and the step names one account.
  const second = hasAssistants && todo_assistant.configured ? `和“${todo_assistant.account_name}”` : "";
  // Formatted as hours and minutes in the browser's own locale and time zone. It stays undefined
  // without a code, and is used only where there is one.
  const until =
    code && new Date(code.expires_at).toLocaleTimeString([], { hour: "2-digit", minute: "2-digit" });

  return (
    <div className="space-y-3 rounded-lg bg-panel p-4">
      <div className="flex gap-4">
        <div className="min-w-0 flex-1">
          <h4 className="font-medium">绑定当前软件账号</h4>
          <ol className="mt-1 space-y-0.5 text-muted text-sm">
            <li>{`1. 在个人微信里添加“${account_name}”${second}`}</li>
            <li>2. 生成口令，发给任意一个助手完成共享绑定</li>
            <li>3. 根据目的选择转发给知识助手或待办助手</li>
          </ol>
        </div>
        {account_qr_url && (
          <img src={account_qr_url} alt={`${account_name}二维码`} className="size-28 rounded-md" />
        )}
      </div>
      <div className="flex flex-wrap gap-2 empty:hidden">
        {contact_url && (
          <ServiceLink to={contact_url}>
            {hasAssistants ? "添加Kelvadore小助手" : "打开原微信客服会话"}
          </ServiceLink>
        )}
        {!code && (
          <Button kind="primary" busy={busyWith === "code"} disabled={isBusy} onClick={createCode}>
            生成绑定口令
          </Button>
        )}
      </div>
      {code && (
        <div className="space-y-2 rounded-md border border-line bg-raised p-3">
          <p className="text-muted text-sm">复制整行发送给Kelvadore小助手，口令有效至 {until}</p>
          <div className="flex items-center justify-between gap-3">
            <code className="select-all font-semibold text-xl">{code.command}</code>
            <Button icon={<Copy size={14} />} onClick={() => copy(code.command, "绑定命令已复制")}>
              复制
            </Button>
          </div>
          <p className="flex items-center gap-1.5 text-faint text-xs">
            <Spinner size={12} />
            页面正在等待绑定结果，无需手动刷新。
          </p>
        </div>
      )}
    </div>
  );
}

/**
 * The order matters: an unconfigured server is reported first, even if the status also carries a
 * binding.
 */
export function BindingBlock(props: BindingProps) {
  if (!props.status.configured) return <NotConfigured status={props.status} />;
  return props.status.binding.bound ? <Bound {...props} /> : <Unbound {...props} />;
}
