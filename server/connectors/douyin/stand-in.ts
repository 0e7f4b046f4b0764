import { firstLine } from "../../agent-tools";
import type { Backend } from "../../core/backend";
import { createOutages, DESK_SECTIONS, standInFields } from "../../outside";
import type { DouyinService } from "./service";

const SERVICE = "douyin_favorites";
const KEEPS_TEXT_ONLY = "模拟服务不会读取视频，只保存分享文案和链接。";

/** The app puts a number and a call to open it before the words of the work. */
const LEAD_IN = /^.*?复制打开抖音[，,]\s*看看/s;

/** Keeps what was pasted, and invents no transcript. */
export function createDouyinStandIn(backend: Backend): DouyinService {
  const { isDown, expectUp } = createOutages(backend);
  return {
    status: (user) => ({
      ...standInFields(backend, user, SERVICE),
      ready: false,
      mode: "stand_in",
      message: isDown(user, SERVICE) ? "抖音暂时无法访问，现在无法收集。" : KEEPS_TEXT_ONLY,
    }),
    async read(user, { url, text }) {
      expectUp(user, SERVICE, "抖音");
      const words = text.slice(0, text.indexOf(url)).replace(LEAD_IN, "");
      return {
        title: firstLine(words, 80) || `抖音分享 ${url}`,
        content: `${text}\n\n（没有读取视频的画面和声音，以上只是分享文案和链接。）`,
      };
    },
  };
}

export const DOUYIN_DESK = DESK_SECTIONS.row({
  service: SERVICE,
  label: "抖音",
  blocks: () => [
    {
      title: "分享文案示例",
      lines: [`${KEEPS_TEXT_ONLY}可以把下面这一条粘贴到连接器页面。`],
      code: "复制打开抖音，看看【模拟】三分钟学会整理笔记 https://v.douyin.com/demo/",
    },
  ],
  actions: {},
});
