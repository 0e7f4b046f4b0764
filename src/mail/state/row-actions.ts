/*
 * Carries out the actions on a single mail. Each runs behind one of two sets of ids, so a mail can
 * be starred while it is being marked, but not starred twice at once. A flipped flag shows before
 * its request is sent and is set back on failure; the error then goes on to the guard, which
 * reports it and frees the id.
 */
import type { EmailRow } from "common/mail";
import { api } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { mailLink, todoOfMail } from "../rules/todoOfMail";
import type { Loading } from "./loading";
import type { Page } from "./page";

export function createRowActions(page: Page, loading: Loading) {
  const { getState, setMember, flagMails, navigate, toast } = page;

  async function guarded(
    guard: "starringIds" | "busyIds",
    id: number,
    failure: string,
    work: () => Promise<void>,
  ) {
    if (getState()[guard].has(id)) return;
    setMember(guard, id, true);
    await work().catch((error) => toast.error(messageOf(error, failure)));
    setMember(guard, id, false);
  }

  /** Shows the other value of a flag at once, and the old one again if the server refuses. */
  async function flip(mail: EmailRow, flag: "is_read" | "is_starred", send: typeof api.mail.markRead) {
    // `mail` is the row as it was at the click and stays so, since `flagMails` copies rows. It
    // therefore gives both the value to send and the one to restore.
    flagMails([mail.id], { [flag]: mail[flag] ? 0 : 1 });
    try {
      await send(mail.id, !mail[flag]);
    } catch (error) {
      flagMails([mail.id], { [flag]: mail[flag] });
      throw error;
    }
  }

  return {
    toggleMailStar: (mail: EmailRow) =>
      guarded("starringIds", mail.id, "星标更新失败", () => flip(mail, "is_starred", api.mail.toggleStar)),

    toggleMailRead: (mail: EmailRow) =>
      guarded("busyIds", mail.id, "阅读状态更新失败", async () => {
        await flip(mail, "is_read", api.mail.markRead);
        // `mail.is_read` is still the old value: only a mail that has just become read leaves the
        // unread view.
        if (!mail.is_read && getState().filters.view === "unread") page.dropFromView([mail.id]);
        loading.refreshCounts();
      }),

    /** A mail that has a task already leads to it. */
    convertMailToTodo: (mail: EmailRow) =>
      guarded("busyIds", mail.id, "转为待办失败", async () => {
        const [known] = await api.todos.search(mailLink(mail));
        if (known) return navigate(`/todos?todo=${known.id}`);
        await api.todos.create(todoOfMail(mail));
        toast.success("已转为待办");
      }),
  };
}
