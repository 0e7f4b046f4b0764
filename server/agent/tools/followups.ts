import { format, isValid, parseISO } from "date-fns";
import { z } from "zod";
import { fieldsOf, toolRow } from "../../agent-tools";
import { notFound } from "../../core/http";
import { createFollowups } from "../followups";

const local = (moment: string | Date) => format(moment, "yyyy-MM-dd HH:mm");

export const FOLLOWUP_TOOLS = [
  toolRow({
    name: "list_followups",
    label: "查看跟进事项",
    description: "列出尚未完成的跟进事项。",
    input: z.object({}),
    risk: "read",
    prepare: ({ backend, user }) => ({
      target: "跟进事项",
      run() {
        const rows = createFollowups(backend)
          .open(user)
          .map(({ id, title, note, due_at }) => ({ id, title, note, due: local(due_at) }));
        return { summary: `找到 ${rows.length} 项跟进`, rows };
      },
    }),
  }),
  toolRow({
    name: "add_followup",
    label: "添加跟进提醒",
    description: "到时间后提醒用户跟进一件事。due_at 用用户的本地时间，写作 yyyy-MM-ddTHH:mm。",
    input: z.object({
      title: z.string().regex(/\S/, "跟进事项不能为空").max(500),
      note: z.string().max(2000).optional(),
      due_at: z.string().refine((text) => isValid(parseISO(text)), "提醒时间格式有误"),
    }),
    risk: "write",
    prepare({ backend, user }, { title, note, due_at }) {
      const due = parseISO(due_at);
      return {
        target: title,
        fields: fieldsOf({ 事项: title, 提醒时间: local(due), 备注: note }),
        run() {
          const { id } = createFollowups(backend).add(user, { title, note, due_at: due.toISOString() });
          return { summary: `将在 ${local(due)} 提醒你跟进「${title}」`, rows: [{ id, title }] };
        },
      };
    },
  }),
  toolRow({
    name: "complete_followup",
    label: "完成跟进",
    description: "把一项跟进标为已完成，不再提醒。",
    input: z.object({ id: z.int() }),
    risk: "write",
    prepare({ backend, user }, { id }) {
      const { open, complete } = createFollowups(backend);
      const followup = open(user).find((each) => each.id === id);
      if (!followup) throw notFound("跟进事项不存在或已经完成");
      return {
        target: followup.title,
        fields: fieldsOf({ 事项: followup.title }),
        run() {
          complete(user, id);
          return { summary: `已完成跟进「${followup.title}」` };
        },
      };
    },
  }),
];
