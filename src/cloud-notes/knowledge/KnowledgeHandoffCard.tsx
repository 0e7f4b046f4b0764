import type { CloudNoteKnowledgeLink } from "common/cloud-notes";
import { useNavigate } from "react-router";
import { Button, Notice } from "@/core/ui";
import { useCloudNotes, useCloudNotesStore } from "../state/CloudNotesProvider";

const HEADINGS: Record<string, string> = {
  published: "已进入知识整理",
  sync_error: "知识条目需要处理",
  approved: "已审核，等待收箱",
  syncing: "已审核，等待收箱",
};

export const knowledgePath = (link: CloudNoteKnowledgeLink) => `/knowledge?item=${link.knowledge_item_id}`;

export function KnowledgeHandoffCard({ link }: { link: CloudNoteKnowledgeLink }) {
  const { sendNoteToKnowledge } = useCloudNotesStore();
  const isCollecting = useCloudNotes((state) => state.collectingKnowledge);
  const navigate = useNavigate();
  return (
    <Notice
      tone={link.up_to_date ? "accent" : "warning"}
      title={link.up_to_date ? (HEADINGS[link.status] ?? "已进入知识待审核") : "笔记内容有新更新"}
    >
      {link.up_to_date
        ? "可前往知识整理提炼卡片，准备入库时再选择知识库。"
        : `知识条目仍是第 ${link.source_note_revision} 版，可同步当前第 ${link.current_note_revision} 版。`}
      <div className="mt-2 flex gap-2">
        <Button onClick={() => navigate(knowledgePath(link))}>打开知识整理</Button>
        {!link.up_to_date && (
          <Button kind="primary" busy={isCollecting} onClick={sendNoteToKnowledge}>
            同步最新版本
          </Button>
        )}
      </div>
    </Notice>
  );
}
