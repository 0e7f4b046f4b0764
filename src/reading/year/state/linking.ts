/*
 * Finds a WeRead book for the record in the editor and writes the link into its form. Matching,
 * searching, linking a candidate and rechecking pass through ask, which allows one request at a
 * time and discards answers that are no longer wanted. A chosen book ends in linkBook, which
 * changes the form through edit and the rest of the state directly. Books that the plan does not
 * know yet are handed to it before they are linked, so that later lookups by id find them.
 */
import {
  bookReadingStatus,
  type ReadingBook,
  type WeReadCandidate,
  type YearRecordForm,
} from "common/reading";
import type { StoreApi } from "zustand/vanilla";
import { api } from "@/core/api";
import { createLatest } from "@/core/async";
import { messageOf } from "@/core/messageOf";
import { isLongEnough, LONG_STATUS_LABELS, weReadProgressText, withStatus } from "../../rules/year";
import { type EditorState, isDirty } from "./editor-state";
import type { Plan, PlanHost } from "./plan";

/** Ties the record in the editor to a WeRead book. */
export function createLinking(
  { getState, setState }: StoreApi<EditorState>,
  edit: (change: Partial<YearRecordForm>) => void,
  plan: Plan,
  host: PlanHost,
) {
  const questions = createLatest();

  /** The answer on its way belongs to another record, or to a choice that the user has since made otherwise. */
  function dropQuestion() {
    questions.cancel();
    // A cancelled question no longer clears the flag itself, so without this line the next one
    // would be refused.
    setState({ isWeReadBusy: false });
  }

  /** One at a time. `take` gets the answer only while it is still wanted. */
  async function ask<Answer>(
    [meanwhile, failure]: [string, string],
    question: () => Promise<Answer>,
    take: (answer: Answer) => void,
  ) {
    // A second question is dropped, not queued. Callers that must get through call dropQuestion
    // first.
    if (getState().isWeReadBusy) return;
    const isWanted = questions.begin();
    setState({ isWeReadBusy: true, message: meanwhile });
    try {
      const answer = await question();
      if (!isWanted()) return;
      setState({ isWeReadBusy: false });
      take(answer);
    } catch (error) {
      // The failure of an unwanted question stays silent, as its message would land on another
      // record or choice.
      if (isWanted()) setState({ isWeReadBusy: false, message: messageOf(error, failure) });
    }
  }

  function linkBook(book: ReadingBook, message: string) {
    dropQuestion();
    const { form } = getState();
    const { id: book_id, title } = book;
    // The title is replaced in any case, while an empty author or cover leaves the form's own
    // value in place.
    edit({ book_id, title, author: book.author || form.author, cover: book.cover || form.cover });
    // Comes after the edit, whose subscription looks the book up in the plan and would find
    // nothing for one that is not listed there.
    setState({
      linkedBook: book,
      weReadQuery: title,
      candidates: [],
      message,
    });
  }

  // Takes away the link alone; title, author and cover stay as the book filled them in.
  function unlinkBook(message = "已取消关联，可重新自动匹配或搜索") {
    dropQuestion();
    edit({ book_id: null });
    setState({ linkedBook: null, message });
  }

  /** `isUnasked` gives way to what the user has typed meanwhile. */
  async function autoMatchWeRead({ isUnasked = false } = {}) {
    const { title, author } = getState().form;
    // Without a connection or with too short a title nothing is asked and no message appears.
    if (!plan.getState().connection?.connected || !isLongEnough(title)) return;
    await ask(
      ["正在匹配书架与微信读书书城…", "自动匹配失败"],
      () => api.reading.matchWeRead({ title: title.trim(), author }),
      ({ match, source, candidates }) => {
        if (match) {
          if (!plan.getState().books.some(({ id }) => id === match.id)) plan.takeBook(match);
          // Read before linkBook, which changes the form itself and would make it look edited.
          const isUntouched = !isDirty(getState());
          // The user's typing wins over a match that nobody asked for. The message is emptied
          // because it still says that matching is under way.
          if (isUnasked && !isUntouched) return setState({ message: "" });
          linkBook(match, source === "shelf" ? "已自动匹配书架中的书" : "书架未找到，已自动匹配微信读书书城");
          // What the match filled in is no work of the user, so closing need not ask about it. If
          // the user had typed before, the old comparison stays.
          if (isUntouched) setState({ untouched: getState().form });
        } else if (candidates.length > 0) {
          setState({ candidates, message: "没有唯一匹配，请从微信读书搜索结果中选择" });
        } else setState({ candidates, message: "微信读书暂未找到匹配结果，可换个关键词搜索" });
      },
    );
  }

  async function searchWeReadLibrary() {
    const query = (getState().weReadQuery || getState().form.title).trim();
    if (!isLongEnough(query)) return;
    await ask(
      ["正在搜索微信读书全部书库…", "微信读书搜索失败"],
      () => api.reading.searchWeRead(query),
      (candidates) => {
        const { length } = candidates;
        setState({
          candidates,
          message: length ? `为你找到 ${length} 个结果` : "没有找到结果，试试更短的书名或作者名",
        });
      },
    );
  }

  async function linkWeReadCandidate({ local_book_id, on_shelf, title, external_id }: WeReadCandidate) {
    const known = plan.getState().books.find(({ id }) => id === local_book_id);
    // A book that the plan already holds is linked at once, without a request.
    if (known) return linkBook(known, on_shelf ? "已关联书架中的书" : "已关联微信读书书城");
    await ask(
      [`正在关联《${title}》并读取进度…`, "关联微信读书失败"],
      () => api.reading.linkWeRead(external_id),
      (book) => {
        plan.takeBook(book);
        linkBook(book, "已关联微信读书书城，并同步当前阅读状态");
      },
    );
  }

  async function syncBooks() {
    // The host is told after a failed sync too, but the error then goes on to ask and the shelf is
    // not read again.
    await api.reading.syncShelf().finally(host.onBooksChanged);
    const books = await api.reading.books({ includeLinked: true });
    plan.takeShelf(books);
    return books;
  }

  async function recheckWeReadBook(hasReturned = false) {
    // Remembered before the sync, so that the same book can be found in the new list by its
    // external id.
    const externalId = getState().linkedBook?.external_id;
    if (externalId === undefined) return;
    const meanwhile = `${hasReturned ? "已返回，" : ""}正在重新检查微信读书书架与进度…`;
    await ask([meanwhile, "微信读书状态同步失败"], syncBooks, (books) => {
      const book = books.find(({ external_id }) => external_id === externalId);
      const message =
        book?.source_removed === false
          ? `已同步书架，微信读书进度为 ${weReadProgressText(book)}`
          : "尚未在微信读书书架中；加入后可再次检查";
      // A book missing from the new list leaves the linked one as it was; a found one replaces it
      // and brings its new progress.
      setState({ message, ...(book && { linkedBook: book }) });
    });
  }

  function adoptWeReadStatus(book: ReadingBook) {
    const { form } = getState();
    const status = bookReadingStatus(book);
    // Changes the form only; the stored record follows when the user saves.
    edit(withStatus(form, status));
    setState({ message: `已采用微信读书状态：${LONG_STATUS_LABELS[status]}。保存后更新本地年度记录。` });
  }

  return {
    dropQuestion,
    linkBook,
    unlinkBook,
    autoMatchWeRead,
    searchWeReadLibrary,
    linkWeReadCandidate,
    recheckWeReadBook,
    adoptWeReadStatus,
  };
}
