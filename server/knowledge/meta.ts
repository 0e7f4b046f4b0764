/*
 * Two constant lists of section names, both beginning with "收集箱".
 */
import type { KnowledgeMeta } from "common/knowledge";

export const KNOWLEDGE_META: KnowledgeMeta = {
  personal_sections: ["收集箱", "学习", "生活", "灵感"],
  work_sections: ["收集箱", "项目", "方法", "行业"],
};
