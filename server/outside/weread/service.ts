import type { ReadingBook, ReadingShelfGroup, ReadingStatsMode, WeReadCandidate } from "common/reading";
import { Refusal } from "../../core/http";

export type WeReadBook = Pick<
  ReadingBook,
  | "external_id"
  | "title"
  | "author"
  | "cover"
  | "progress"
  | "finish_reading"
  | "content_type"
  | "deep_link"
  | "reader_link"
  | "is_secret"
>;

export interface WeReadShelf {
  books: WeReadBook[];
  groups: ReadingShelfGroup[];
  hasArticles: boolean;
}

export interface WeReadNote {
  external_id: string;
  item_type: "highlight" | "thought";
  chapter_uid: string;
  content: string;
  abstract: string;
}

export interface WeReadDetail {
  book: WeReadBook;
  chapters: { external_uid: string; title: string; level: number }[];
  /** The oldest first. */
  notes: WeReadNote[];
}

type WeReadHit = Omit<WeReadCandidate, "on_shelf" | "local_book_id">;

/** A question for public data. `book` is WeRead's own id, and a `chapterUid` of "0" means all chapters. */
export type WeReadQuestion =
  | { kind: "stats"; mode: ReadingStatsMode; baseTime: number }
  | { kind: "popular" | "heat"; book: string; chapterUid: string }
  | { kind: "reviews"; book: string; reviewListType: number; maxIdx: number }
  | { kind: "discussion"; book: string; chapterUid: string; range: string }
  | { kind: "single"; reviewId: string };

/**
 * All that we ask of WeRead with one authorisation code. A call throws `CodeRefused` when the code does not hold,
 * `BookUnavailable` when one book cannot be had, and another `Refusal` when the service is away.
 */
export interface WeRead {
  verify(): Promise<void>;
  shelf(): Promise<WeReadShelf>;
  detail(externalId: string): Promise<WeReadDetail>;
  search(query: string): Promise<WeReadHit[]>;
  /** In WeRead's own shapes, which the page reads with care. */
  official(question: WeReadQuestion): Promise<object>;
}

/** Never a 401, which would sign the user out of our own side. */
export class CodeRefused extends Refusal {
  constructor(message = "微信读书授权已过期，请重新连接") {
    super(409, message);
  }
}

export class BookUnavailable extends Refusal {
  constructor() {
    super(502, "微信读书暂时没有返回这本书的内容");
  }
}
