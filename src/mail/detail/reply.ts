import { isRecord, isText } from "common/json";
import type { Email } from "common/mail";
import { newId } from "common/new-id";
import { partScripted } from "common/stand-ins";
import { createStore } from "zustand/vanilla";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { createSaver, sendLater } from "@/core/saving";
import { localStore, TYPED } from "@/core/storage";
import type { ToastContext } from "@/core/ui";
import { hasGoneBefore } from "../compose/hasGoneBefore";

const SAVE_PAUSE_MS = 650;
const UNDO_SECONDS = 10;

export interface ReplyState {
  /** What the server holds, or will once it has taken what was typed last. */
  savedDraft: string;
  draftStatus: "none" | "saving" | "saved" | "failed";
  isEditing: boolean;
  text: string;
  isGenerating: boolean;
  /** Beside a text that no model has written: says where it comes from. */
  note: string;
  /** Why the last try did not go out, until the next try or edit. */
  sendFailure: string;
  /** Until the reply goes out; null without a countdown. */
  secondsLeft: number | null;
  isSending: boolean;
  /** What another device or window has written into the draft meanwhile. Until the user has chosen, no save follows. */
  theirs: string | null;
}

/** Waits in this browser, beside the texts that it may replace on the server. */
interface Unsaved {
  text: string;
  known: string[];
}
const isUnsaved = (value: unknown): value is Unsaved =>
  isRecord(value) && isText(value.text) && Array.isArray(value.known);

/** The first, and the last few whose answer may have been lost. */
const withKnown = ([first = "", ...sent]: string[], text: string) => [first, ...sent.slice(-2), text];

/** What the draft holds, where a save was refused for that. */
const storedIn = (error: unknown) => (isRecord(error) && isText(error.current) ? error.current : null);

const CLOSED = { isEditing: false, text: "", draftStatus: "none", note: "", sendFailure: "" } as const;

type Toast = Pick<ToastContext, "success" | "error" | "info" | "toast">;

/** The reply to one mail: its draft, and the countdown before which nothing is sent. */
export function createReply(mail: Email, toast: Toast, userId?: number) {
  const unsavedKey = `${TYPED}${userId}:mail-reply:${mail.id}`;
  const stored = mail.draft?.draft_content ?? "";
  // Up to 13.28 the text lay there alone.
  const textAlone = localStore.read(unsavedKey);
  const unsaved =
    localStore.readJson(unsavedKey, isUnsaved) ??
    (textAlone === null ? null : { text: textAlone, known: [stored] });
  const store = createStore<ReplyState>(() => ({
    ...CLOSED,
    draftStatus: unsaved === null ? "none" : "failed",
    savedDraft: unsaved?.text ?? stored,
    isGenerating: false,
    secondsLeft: null,
    isSending: false,
    theirs: null,
  }));
  const { getState, setState } = store;
  const saver = createSaver<void>(() => saver.inTurn(saveTyped));
  const generations = createLatest();
  /** The last text from the keyboard. It is saved even when the editor is closed meanwhile. */
  let typed = unsaved?.text ?? "";
  /** What this page has read of the draft, and sent of it. */
  let known = unsaved?.known ?? [stored];
  /** The last text from the AI. Once it is edited, what stands there is the user's own. */
  let generated = "";
  /** Under which the reply is sent, however often that takes. */
  let key = newId();
  let countdown: ReturnType<typeof setTimeout> | undefined;

  async function save(text: string) {
    const replaces = known;
    known = withKnown(known, text);
    try {
      const answer = await api.mail.saveReplyDraft(mail.id, text, replaces);
      known = [text];
      return answer;
    } catch (error) {
      setState({ theirs: storedIn(error) });
      throw error;
    }
  }

  async function saveTyped() {
    const isLast = () => !saver.isPausing() && !saver.hasNext();
    if (getState().theirs !== null) return setState({ draftStatus: "failed" });
    try {
      const { draft_content } = await save(typed);
      if (!isLast()) return;
      setState({ savedDraft: draft_content });
      localStore.remove(unsavedKey);
      if (getState().draftStatus !== "none") setState({ draftStatus: "saved" });
    } catch (error) {
      if (!isLast()) return;
      setState({ draftStatus: "failed" });
      if (sendLater("mail-reply", error)) toast.error(messageOf(error, "回复草稿保存失败"));
    }
  }

  const isSaveDue = () => saver.isPausing() || getState().draftStatus === "failed";

  function saveNow() {
    if (isSaveDue()) saver.inTurn(saveTyped);
  }

  async function send(body: string) {
    setState({ secondsLeft: null, isSending: true });
    let sendFailure = "";
    try {
      // After any save under way, which would otherwise bring the draft back once the reply is sent.
      await saver.inTurn(async () => {
        await save(body);
        localStore.remove(unsavedKey);
      });
      const reply = {
        account_id: mail.account_id,
        to: mail.reply_to ?? mail.from_address,
        subject: mail.subject.startsWith("Re:") ? mail.subject : `Re: ${mail.subject}`,
        body,
        source_email_id: mail.id,
      };
      // A mail that goes empties its draft, whether or not its answer arrives.
      known = [body, ""];
      await api.mail.sendEmail(reply, key);
      key = newId();
      known = [""];
      toast.success("邮件发送成功");
      setState({ ...CLOSED, savedDraft: "" });
    } catch (error) {
      // It has gone, and what stands here now is another.
      if (hasGoneBefore(error)) key = newId();
      sendFailure = messageOf(error, "邮件发送失败", { withDetails: true });
      toast.error(`发送失败: ${sendFailure}`);
    }
    setState({ isSending: false, sendFailure });
  }

  function countDown(secondsLeft: number, body: string) {
    if (secondsLeft === 0) return void send(body);
    setState({ secondsLeft });
    countdown = setTimeout(countDown, 1000, secondsLeft - 1, body);
  }

  function type(text: string) {
    typed = text;
    localStore.writeJson(unsavedKey, { text, known } satisfies Unsaved);
    setState({ text, savedDraft: text, draftStatus: "saving", sendFailure: "" });
    saver.saveAfter(SAVE_PAUSE_MS);
  }

  /** What is typed is still to be saved when its editor closes. */
  function closed() {
    const { draftStatus } = getState();
    return { ...CLOSED, draftStatus: draftStatus === "saved" ? "none" : draftStatus } as const;
  }

  const isCountingDown = () => getState().secondsLeft !== null;

  /** Ends the countdown, and the wait for a text of the AI. */
  function stopWaiting() {
    clearTimeout(countdown);
    generations.cancel();
    setState({ secondsLeft: null, isGenerating: false });
  }

  return {
    ...store,
    saveNow,
    /** A text to save, or a reply that would not go out. */
    isUnfinished: () => isSaveDue() || saver.isRunning() || isCountingDown(),
    editSavedDraft: () => setState({ isEditing: true, text: getState().savedDraft }),
    type,

    keepOwn() {
      known = [getState().theirs ?? ""];
      setState({ theirs: null });
      saver.inTurn(saveTyped);
    },
    takeTheirs() {
      stopWaiting();
      typed = getState().theirs ?? "";
      known = [typed];
      localStore.remove(unsavedKey);
      setState({ theirs: null, text: typed, savedDraft: typed, draftStatus: "none", note: "" });
    },

    async generate(tone: string) {
      const { isGenerating, isEditing, text, savedDraft } = getState();
      if (isGenerating) return;
      const own = isEditing ? text : savedDraft;
      if (own.trim() && own !== generated && !confirm("用 AI 新生成的回复替换你写的内容？")) return;
      const isWanted = generations.begin();
      setState({ isGenerating: true });
      try {
        const { draft } = await api.mail.generateReply(mail.id, tone);
        if (!isWanted()) return;
        setState({ isGenerating: false });
        if (getState().text !== text) return toast.info("你已在写回复，AI 生成的内容没有放入");
        const { text: written, note } = partScripted(draft);
        generated = written;
        setState({ ...closed(), text: written, isEditing: true, note });
      } catch (error) {
        if (!isWanted()) return;
        toast.error(`生成失败: ${messageOf(error, "请稍后重试")}`);
        setState({ isGenerating: false });
      }
    },

    confirmSend() {
      const { text, isSending } = getState();
      if (!text.trim() || isCountingDown() || isSending) return;
      // What stands in the editor during the countdown must be what goes out.
      stopWaiting();
      // Whoever leaves before the end finds it as the draft, also where the AI wrote it.
      type(text);
      countDown(UNDO_SECONDS, text.trim());
    },
    undoSend() {
      stopWaiting();
      toast.success("已撤销发送，可继续编辑");
    },
    cancel() {
      stopWaiting();
      setState(closed());
    },
    leave() {
      if (isCountingDown()) toast.toast("回复没有发送，已留作这封邮件的草稿", "warning", 6000);
      stopWaiting();
      saveNow();
    },
  };
}

export type Reply = ReturnType<typeof createReply>;

const replies = new Map<string, Reply>();

/** The reply to a mail. One that was left while it was being saved goes on, or its late saves would meet the new ones. */
export function openReply(mail: Email, toast: Toast, userId?: number): Reply {
  for (const [place, reply] of replies) if (!reply.isUnfinished()) replies.delete(place);
  const place = `${userId}:${mail.id}`;
  const reply = replies.get(place) ?? createReply(mail, toast, userId);
  replies.set(place, reply);
  reply.cancel();
  return reply;
}
