import { Hono } from "hono";
import { z } from "zod";
import type { Backend } from "../core/backend";
import { readBody } from "../core/http";
import { createCloudNotes } from "./notes";

const samples = z.object({
  user: z.int(),
  notes: z.int().min(0).max(100_000).default(0),
  notebooks: z.int().min(1).max(1000).default(5),
  kilobytes: z.number().min(0).max(5000).default(0),
});

const TOPICS = ["读书", "项目", "复盘", "旅行", "健康", "写作", "理财"];
const SENTENCES = [
  "清晨的雾还没有散，河对岸的屋顶只露出一道浅浅的轮廓。",
  "我们把上周留下的问题重新排了一遍，先做**最要紧**的三件。",
  "书里说，习惯不是靠意志养成的，而是靠环境。",
  "傍晚下了一场小雨，街角的面馆比平时早一些亮起了灯。",
  "这个方案的好处是简单，代价是以后要多花一点时间整理。",
];

const sentence = (index: number) => SENTENCES[index % SENTENCES.length];
const paragraph = (index: number) => `${sentence(index)}${sentence(index + 2)}${sentence(index + 3)}`;

function longText(kilobytes: number) {
  const sections: string[] = [];
  for (let index = 0, bytes = 0; bytes < kilobytes * 1000; index++) {
    const list = `- ${sentence(index)}\n- ${sentence(index + 1)}`;
    const section = [`## 第 ${index + 1} 节`, paragraph(index), list, paragraph(index + 1)].join("\n\n");
    sections.push(section);
    bytes += Buffer.byteLength(section) + 2;
  }
  return sections.join("\n\n");
}

/** Notes "第 n 章 主题" spread over "笔记本 1" and on, and with `kilobytes` one "长文" of that size, made last. */
export const cloudNoteLevers = (backend: Backend) =>
  new Hono().post("/cloud-notes", async (context) => {
    const { user, notes, notebooks, kilobytes } = await readBody(context, samples);
    const { create } = createCloudNotes(backend);
    const addSample = (index: number) => {
      const topic = TOPICS[index % TOPICS.length] ?? "";
      return create(user, {
        title: `第 ${index + 1} 章 ${topic}`,
        content: `${paragraph(index)}\n\n${paragraph(index + 1)}\n\n${paragraph(index + 2)}`,
        notebook: `笔记本 ${(index % notebooks) + 1}`,
        tags: [topic],
      }).id;
    };
    return context.json(
      backend.data.transaction(() => ({
        ids: Array.from({ length: notes }, (_, index) => addSample(index)),
        long: kilobytes ? create(user, { title: "长文", content: longText(kilobytes) }).id : null,
      })),
    );
  });
