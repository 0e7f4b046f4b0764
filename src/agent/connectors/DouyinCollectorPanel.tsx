import type { DouyinSyncResult, FilingTarget } from "common/connectors";
import { CircleCheck, ClipboardPaste, TriangleAlert } from "lucide-react";
import { useId, useState } from "react";
import { api, fresh } from "@/core/api";
import { useAction, useFailureToast, useLoad } from "@/core/async";
import { useAuth } from "@/core/session";
import { sessionStore, TYPED } from "@/core/storage";
import { Button, Notice, StandInNotice, TextArea, useToast } from "@/core/ui";
import { FilingFields, firstSectionOf, KnowledgeLink, PanelSection } from "./panel-pieces";

const MODE_LINES: Record<string, string> = {
  doubao_video: "当前链路：公开音轨 → 逐字转写 → 豆包错字校正与笔记整理；没有真实逐字稿时不会入库。",
  insight: "内容洞察可提取 ASR；配置豆包后可进一步校正和整理逐字稿。",
  stand_in: "收集到的资料没有逐字稿，也没有经过豆包整理。",
};
const LOCAL_MODE_LINE = "当前使用公开音轨与本地字幕识别；配置豆包后可校正错字并整理笔记。";

const PLACEHOLDER =
  "例如：03/15 复制打开抖音，看看【作者】的作品 https://v.douyin.com/xxxxxx/\n\n也可以一次粘贴多条链接。";

const Steps = () => (
  <div className="space-y-1.5 rounded-lg bg-panel px-4 py-3 text-sm">
    <h4 className="font-medium">推荐使用方式</h4>
    <ol className="list-decimal space-y-0.5 pl-5 text-muted">
      <li>在抖音对喜欢的视频或图文选择“分享 / 复制链接”。</li>
      <li>回到这里粘贴完整分享文案；也可以一次粘贴多条（每次最多 30 条）。</li>
      <li>点击收集；重复链接会自动跳过，资料先进入知识整理，提炼后再选择知识库归档。</li>
    </ol>
    <p className="text-faint text-xs">
      公开视频会临时发送给豆包完成音画理解，不保存抖音账号或
      Cookie；重复链接会先在账号内去重。公开视频无法取得时会自动回退原有本地识别。
    </p>
  </div>
);

const Result = ({ total, created, skipped, failed, errors }: DouyinSyncResult) => (
  <PanelSection
    title="本次同步结果"
    text={`识别 ${total} 条，新增 ${created} 条，跳过重复 ${skipped} 条${failed ? `，失败 ${failed} 条` : ""}。`}
  >
    {errors.length > 0 && <p className="wrap-anywhere text-danger text-sm">{errors.join("；")}</p>}
  </PanelSection>
);

export function DouyinCollectorPanel() {
  const toast = useToast();
  const textId = useId();
  const meta = useLoad("meta", () => api.knowledge.meta(), { failure: "读取资料投递配置失败" });
  const {
    data: status,
    error,
    reload,
  } = useLoad("status", () => fresh(api.douyinFavorites.status), {
    failure: "读取抖音云服务状态失败",
  });
  useFailureToast(meta.error);
  useFailureToast(error);
  const { user } = useAuth();
  /** Links are gathered one by one, on the way between other pages. */
  const keptKey = `${TYPED}douyin:${user?.id}`;
  const [content, setContent] = useState(() => sessionStore.read(keptKey) ?? "");
  const [chosen, setChosen] = useState<FilingTarget>();
  const [result, setResult] = useState<DouyinSyncResult>();
  const { run, isBusy } = useAction("同步失败");
  const target = chosen ?? firstSectionOf(meta.data, "personal");

  function edit(text: string) {
    setContent(text);
    sessionStore.write(keptKey, text || null);
    setResult(undefined);
  }

  async function paste() {
    try {
      edit(await navigator.clipboard.readText());
    } catch {
      toast.error("无法读取剪贴板，请手动粘贴分享内容");
    }
  }

  async function collect() {
    setResult(undefined);
    const answer = await api.douyinFavorites.sync({ content, ...target, auto_compile: false });
    setResult(answer);
    const { created, skipped, failed } = answer;
    if (failed === 0) sessionStore.remove(keptKey);
    if (failed > 0 && created === 0) toast.error("同步失败");
    else toast.success(`已收集 ${created} 条抖音分享${skipped ? `，跳过 ${skipped} 条重复内容` : ""}`);
  }

  return (
    <div className="space-y-5">
      <StandInNotice label="抖音" status={status} />
      <PanelSection
        title="抖音分享收集"
        text="把喜欢内容的分享文案或链接粘贴到这里。系统取得公开视频后直接交给豆包理解画面和声音，并整理成可审核的知识笔记。不会读取私信，也不会保存你的抖音账号、Cookie 或登录凭据。"
      >
        {(meta.error || error) && (
          <Notice
            tone="danger"
            onRetry={() => {
              if (meta.error) meta.reload();
              if (error) reload();
            }}
          >
            {meta.error || error}
          </Notice>
        )}
        {status && (
          <Notice
            role="status"
            tone={status.ready ? "success" : "warning"}
            icon={status.ready ? <CircleCheck size={15} /> : <TriangleAlert size={15} />}
            title={status.message}
          >
            {MODE_LINES[status.mode] ?? LOCAL_MODE_LINE}
          </Notice>
        )}
        <Steps />
        <div>
          <div className="mb-1 flex items-center justify-between">
            <label htmlFor={textId} className="font-medium text-muted text-sm">
              分享文案或链接
            </label>
            <Button kind="quiet" size="sm" icon={<ClipboardPaste size={14} />} onClick={paste}>
              从剪贴板粘贴
            </Button>
          </div>
          <TextArea
            id={textId}
            rows={6}
            className="block"
            value={content}
            placeholder={PLACEHOLDER}
            onChange={(event) => edit(event.target.value)}
          />
        </div>
        <div className="flex flex-wrap items-end justify-end gap-3">
          <FilingFields meta={meta.data} target={target} onChange={setChosen} />
          <div className="flex gap-2">
            <KnowledgeLink />
            <Button
              kind="primary"
              busy={isBusy}
              disabled={!content.trim() || !target.target_section}
              onClick={() => run(collect)}
            >
              {isBusy ? "正在收集" : "加入待审核"}
            </Button>
          </div>
        </div>
      </PanelSection>
      {result && <Result {...result} />}
    </div>
  );
}
