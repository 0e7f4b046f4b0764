/**
 * Records of pages that are still to come, with the fields that the client already reads. A record that gets its
 * whole form moves to common, and its family takes it from there.
 */

type Fields = Record<string, unknown>;

export interface ReadingBook {
  id: number;
  title: string;
  author: string;
  /** 0 to 100. */
  progress: number;
}

export interface ReadingItem {
  id: number;
  content: string;
  book_title: string;
  chapter_title: string;
  tags: string[];
}

export interface Email {
  id: number;
  subject: string;
  from_name: string;
  from_address: string;
}

export type { AiFollowup } from "common/agent-runs";

export type AdminAuditEntry = Fields;
export type AdminStats = Fields;
export type AdminUser = Fields;
export type DouyinCollectorStatus = Fields;
export type DouyinSyncResult = Fields;
export type FeishuAutomation = Fields & { enabled: boolean };
export type FeishuCliStatus = Fields;
export type FeishuSyncStatus = Fields;
export type KnowledgeArticle = Fields;
export type KnowledgeArticleVersion = Fields;
export type KnowledgeBase = Fields;
export type KnowledgeBaseSource = Fields;
export type KnowledgeCard = Fields;
export type KnowledgeDirectory = Fields;
export type KnowledgeItem = Fields;
export type KnowledgeMeta = Fields;
export type KnowledgeSource = Fields;
export type MailAIConfig = Fields;
export type MailAccount = Fields;
export type MailAccountInput = Fields;
export type MailAggregateRule = Fields;
export type MailDraftReply = Fields;
export type MailRule = Fields;
export type ParsedMaterial = Fields;
export type PreparationChanges = Fields;
export type PreparationWorkspace = Fields;
export type ReadingConnection = Fields;
export type ReadingSyncJob = Fields;
export type ReadingWorkspaceState = Fields;
export type ReadingYearRecord = Fields;
export type SourceSnapshot = Fields;
export type TodoComment = Fields;
export type TodoNotification = Fields;
export type WeChatBindingCode = Fields;
export type WeChatCollectedItem = Fields;
export type WeChatCollectorStatus = Fields;
