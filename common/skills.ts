/** Official skills: reviewed instructions for the agent, which an administrator publishes in versions. */

export const SKILL_CAPABILITIES = [
  { id: "kelvadore.content.read", label: "读取软件内容" },
  { id: "kelvadore.todos.write", label: "待办动作" },
  { id: "kelvadore.notes.write", label: "笔记动作" },
  { id: "kelvadore.calendar.write", label: "日程动作" },
  { id: "connector.feishu.execute", label: "飞书连接器" },
  { id: "connector.mail.execute", label: "邮箱发信连接器" },
  { id: "skill.execute", label: "Skill 执行" },
];

export const SKILL_CONTENT_SCOPES = [
  { key: "todos", label: "待办" },
  { key: "notes", label: "笔记" },
  { key: "calendar", label: "日程" },
  { key: "knowledge", label: "知识库" },
  { key: "mail", label: "邮件摘要" },
  { key: "habits", label: "习惯快照" },
];

export interface SkillForm {
  /** Of the package, which all its versions share. */
  id: string;
  version: string;
  name: string;
  instructions: string;
  source_url: string;
  source_revision: string;
  required_capabilities: string[];
  required_content_scopes: string[];
}

export interface OfficialSkillVersion extends SkillForm {
  content_hash: string;
}
