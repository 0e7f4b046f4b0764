/*
 * Plays the reading service for one user and one code, behind the same interface that a real
 * connection would have. The account is read again at each call, not once at opening, so a press
 * at the desk takes hold in the middle of a sync. Calls pass through reach, which looks for an
 * outage and then at the code, before they answer. Books and notes come from the library, the rest
 * from the public data.
 */
import { once } from "node:events";
import { setTimeout as wait } from "node:timers/promises";
import { groupBy } from "common/groupBy";
import { WEREAD_CODE_PREFIX } from "common/reading";
import type { Backend } from "../../core/backend";
import { perBackend } from "../../core/jobs";
import { createSecrets } from "../../core/secrets";
import { createOutages } from "../outages";
import { LABEL, playedAccount, SERVICE } from "./account";
import { asWeReadBook, detailOf, numberOf } from "./library";
import { popularOf, reviewOf, reviewsOf, statsOf } from "./public-data";
import { BookUnavailable, CodeRefused, type WeRead, type WeReadQuestion } from "./service";

const SLOW_MS = 1500;

/** For tests: while a user has an entry, only so many more books are answered, and the next waits for "release". */
export const heldBooks = perBackend(() => ({ allowed: new Map<number, number>(), gate: new EventTarget() }));

/**
 * Signing the user and the number makes the code repeatable without keeping it, and another user's
 * code does not fit.
 */
export function currentCode(backend: Backend, user: number) {
  const { codeNumber } = playedAccount(backend, user).state();
  return `${WEREAD_CODE_PREFIX}-${createSecrets(backend).sign(`weread ${user} ${codeNumber}`).slice(0, 24)}`;
}

export function openStandIn(backend: Backend, user: number, code: string, signal?: AbortSignal): WeRead {
  const account = playedAccount(backend, user);
  // Comparing is not enough: currentCode can be worked out even when the user has fetched no code
  // or has let it expire.
  const holds = () => account.state().hasCode && code === currentCode(backend, user);
  const shelved = () => account.books().filter(({ onShelf }) => onShelf);

  // The outage comes first, so that a service that is down is not reported as an expired code.
  function reach() {
    createOutages(backend).expectUp(user, SERVICE, LABEL);
    if (!holds()) throw new CodeRefused();
  }

  // Searches the whole store, since details and popular marks may be asked for a book that is not
  // on the shelf.
  function bookOf(id: string) {
    const book = account.books().find((each) => each.id === id);
    if (!book) throw new BookUnavailable();
    return book;
  }

  async function takeItsTime() {
    const { allowed, gate } = heldBooks(backend);
    // Without an entry there is no limit. An entry of 2 lets two books through and holds the
    // third. The check is a loop because a release may come while the entry is still 0, and an
    // abort of the signal ends the wait with an error.
    while (allowed.get(user) === 0) await once(gate, "release", { signal });
    const left = allowed.get(user);
    // Nothing is awaited between the check above and this write, so two calls at once cannot use
    // up the same place.
    if (left) allowed.set(user, left - 1);
    if (account.state().isSlow) await wait(SLOW_MS, undefined, { signal });
  }

  function answer(question: WeReadQuestion): object {
    switch (question.kind) {
      case "stats":
        return statsOf(shelved(), question.mode, question.baseTime, backend.clock.now());
      case "popular":
        return { items: popularOf(bookOf(question.book), question.chapterUid) };
      // Built from the popular marks, so both answers agree on ranges and counts.
      case "heat": {
        const marks = popularOf(bookOf(question.book), question.chapterUid);
        return { underlines: marks.map(({ range, totalCount }) => ({ range, count: totalCount })) };
      }
      case "reviews":
        return reviewsOf(question.reviewListType, question.maxIdx);
      case "discussion": {
        // Chapter 2 gives reviews 2, 3 and 4. A chapter that is no number counts as 0.
        const reviews = [0, 1, 2].map((index) => reviewOf(index + (Number(question.chapterUid) || 0)));
        return {
          reviews: [{ pageReviews: reviews.map((review) => ({ reviewId: review.reviewId, review })) }],
        };
      }
      case "single":
        return { review: reviewOf(numberOf({ id: question.reviewId })) };
    }
  }

  return {
    async verify() {
      if (!code.startsWith(WEREAD_CODE_PREFIX)) {
        throw new CodeRefused("这里没有连接真实的微信读书，只接受模拟服务台发放的授权码");
      }
      // Checked ahead of reach to give the user a message that says where to get a code; after it,
      // reach can add only the outage.
      if (!holds()) throw new CodeRefused("授权码无效或已过期，请到模拟服务台重新获取");
      reach();
    },
    async shelf() {
      reach();
      const books = shelved();
      // Books without a group form an unnamed one, which is dropped here; they remain in the list
      // of books.
      const groups = [...groupBy(books, ({ group }) => group)].flatMap(([name, members]) =>
        name ? { key: `group:${name}`, name, book_ids: members.map(({ id }) => id) } : [],
      );
      return { books: books.map(asWeReadBook), groups, hasArticles: false };
    },
    async detail(id) {
      // The wait comes before the check, so a code that expires meanwhile is refused and no book
      // is handed out.
      await takeItsTime();
      reach();
      const book = bookOf(id);
      // Withholds the books whose number divides by five, such as demo-5 and demo-10, so that a
      // sync ends only partly done.
      if (account.state().withholdsBooks && numberOf(book) % 5 === 0) throw new BookUnavailable();
      return detailOf(book);
    },
    async search(query) {
      reach();
      // An empty query matches every book. Ratings run from 72 to 95: demo-4 gets 72 + 28 % 24 =
      // 76.
      const wanted = query.toLowerCase();
      return account
        .books()
        .filter(({ title, author }) => `${title} ${author}`.toLowerCase().includes(wanted))
        .map((book) => ({
          external_id: book.id,
          title: book.title,
          author: book.author,
          cover: "",
          rating: book.isSoldOut ? 0 : 72 + ((numberOf(book) * 7) % 24),
          soldout: book.isSoldOut ?? false,
        }));
    },
    async official(question) {
      reach();
      return answer(question);
    },
  };
}
