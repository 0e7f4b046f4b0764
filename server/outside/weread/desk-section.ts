/*
 * Draws the desk's blocks for the played account and answers its buttons. What a user sets there
 * is kept by playedAccount, so actions write patches to it and blocks reads the state again for
 * each drawing. A button's action name has to be a key of the actions record, and a book's buttons
 * also carry its id in a hidden field.
 */
import type { Backend } from "../../core/backend";
import { notFound } from "../../core/http";
import type { DeskBlock, DeskSection } from "../desk";
import { LABEL, playedAccount, SERVICE } from "./account";
import type { InventedBook } from "./library";
import { currentCode } from "./stand-in";

const button = (action: string, label: string, isPrimary = false) => ({ action, label, isPrimary });

/**
 * The code is worked out again at each drawing and never stored here. Until hasCode is set the
 * block offers only the button that sets it.
 */
function codeBlock(backend: Backend, user: number): DeskBlock {
  if (!playedAccount(backend, user).state().hasCode) {
    return {
      title: "授权码",
      lines: ["获取授权码后，回到连接器页面粘贴，就能同步一个虚构的书架。"],
      forms: [{ buttons: [button("code", "获取授权码", true)] }],
    };
  }
  return {
    title: "授权码",
    lines: ["复制下面的授权码，回到连接器页面连接。"],
    code: currentCode(backend, user),
    forms: [{ buttons: [button("expire", "让授权过期")] }],
  };
}

/**
 * Reading on makes notes, so it is offered only for a shelved book that is not audio. A book off
 * the shelf gets the add button alone.
 */
function bookBlock({ id, title, author, onShelf, progress, notes, isAudio }: InventedBook): DeskBlock {
  const reading = onShelf && !isAudio ? [button("read", "往下读并划线")] : [];
  return {
    title,
    lines: [`${author} · ${onShelf ? `在书架上 · 进度 ${progress}% · ${notes} 条笔记` : "不在书架上"}`],
    forms: [
      {
        hidden: { book: id },
        buttons: [...reading, onShelf ? button("remove", "移出书架") : button("add", "加入书架")],
      },
    ],
  };
}

type Action = DeskSection["actions"][string];

const setting =
  (patch: Parameters<ReturnType<typeof playedAccount>["change"]>[0], done: string): Action =>
  (backend, user) => {
    playedAccount(backend, user).change(patch);
    return done;
  };

/**
 * Gives patchOf the book with earlier changes already merged in, so presses add up: two reads take
 * a progress of 64 to 84 and then to 100, where it is capped, and 28 notes to 30. An id that no
 * book has ends in notFound before anything is written.
 */
const onBook =
  (patchOf: (book: InventedBook) => Partial<InventedBook>, done: string): Action =>
  (backend, user, form) => {
    const account = playedAccount(backend, user);
    const book = account.books().find(({ id }) => id === form.book);
    if (!book) throw notFound("没有这本书。");
    account.changeBook(book.id, patchOf(book));
    return `《${book.title}》${done}，同步后就能看到。`;
  };

export const WEREAD_DESK: DeskSection = {
  service: SERVICE,
  label: LABEL,
  blocks(backend, user) {
    const account = playedAccount(backend, user);
    const { isSlow, withholdsBooks } = account.state();
    const syncing: DeskBlock = {
      title: "同步时的表现",
      lines: [
        isSlow ? "每本书都要等一会儿才返回，可以试试暂停与继续。" : "每本书都立即返回。",
        withholdsBooks ? "有几本书取不到，同步会以“部分未更新”结束。" : "所有的书都取得到。",
      ],
      forms: [
        {
          buttons: [
            isSlow ? button("fast", "恢复速度") : button("slow", "放慢响应"),
            withholdsBooks ? button("give", "恢复这几本书") : button("withhold", "让几本书取不到"),
          ],
        },
      ],
    };
    // Sold-out books stay in the library and can be found by search, but the desk gives them no
    // buttons.
    const books = account.books().filter(({ isSoldOut }) => !isSoldOut);
    return [codeBlock(backend, user), syncing, ...books.map(bookBlock)];
  },
  actions: {
    code: setting({ hasCode: true }, "授权码已生成。"),
    expire(backend, user) {
      const account = playedAccount(backend, user);
      // Both fields matter. With hasCode false calls are refused at once; with the number raised,
      // say from 1 to 2, a code signed with 1 stays refused after the user fetches a new one.
      account.change({ hasCode: false, codeNumber: account.state().codeNumber + 1 });
      return "授权已过期，需要获取新的授权码并重新连接。";
    },
    slow: setting({ isSlow: true }, "响应已放慢。"),
    fast: setting({ isSlow: false }, "速度已恢复。"),
    withhold: setting({ withholdsBooks: true }, "有几本书现在取不到了。"),
    give: setting({ withholdsBooks: false }, "所有的书都取得到了。"),
    read: onBook(
      ({ progress, notes }) => ({ progress: Math.min(100, progress + 20), notes: notes + 1 }),
      "有了新的进度和笔记",
    ),
    add: onBook(() => ({ onShelf: true }), "已加入书架"),
    remove: onBook(() => ({ onShelf: false }), "已移出书架"),
  },
};
