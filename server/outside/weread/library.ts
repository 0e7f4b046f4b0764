/*
 * Holds the invented store and derives chapters, notes and passages from it by plain arithmetic. A
 * row becomes a book, whose id yields a number, and that number picks sentences from the fixed
 * lists. The same book therefore gives the same notes at each sync. asWeReadBook and detailOf turn
 * a book into the shapes that the service promises.
 */
import { standInTitle } from "common/stand-ins";
import type { WeReadBook, WeReadDetail, WeReadNote } from "./service";

export interface InventedBook {
  id: string;
  title: string;
  author: string;
  progress: number;
  /** Of its highlights and thoughts. */
  notes: number;
  onShelf: boolean;
  group?: string;
  isAudio?: boolean;
  isSecret?: boolean;
  isSoldOut?: boolean;
  /** Only a test gives one: the stand-in has no reader. */
  readerLink?: string;
}

/**
 * The optional last part is spread over the finished book, so it can override a default such as
 * onShelf being true.
 */
type Row = [title: string, author: string, progress: number, notes: number, more?: Partial<InventedBook>];

/**
 * A row's position makes its id: the first is demo-1. Add new rows at the end, since one put in
 * the middle would shift the later ids, and with them the desk's saved changes and the passages.
 */
const ROWS: Row[] = [
  ["山间的邮差", "林晚舟", 64, 28, { group: "小说" }],
  ["南方的雨季", "苏青禾", 100, 24, { group: "小说" }],
  ["第七个站台", "陈知远", 18, 9, { group: "小说" }],
  ["慢慢想清楚", "周望舒", 100, 36, { group: "思考与方法" }],
  ["把事情做小", "何以安", 42, 26, { group: "思考与方法" }],
  ["提问的次序", "顾明川", 7, 4, { group: "思考与方法" }],
  ["河流与城市：两千年的水路史", "沈砚", 81, 31, { group: "历史" }],
  ["一粒盐的旅行", "许嘉木", 0, 0, { group: "历史" }],
  ["厨房里的四季", "温小满", 35, 14],
  ["写给自己的信", "叶知秋", 56, 17, { isSecret: true }],
  ["睡前的星空课", "白露", 0, 0, { isAudio: true }],
  ["旧地图", "江一苇", 23, 11],
  ["海边的图书馆", "陆听澜", 0, 0, { onShelf: false }],
  ["园丁的一年", "孟夏", 0, 0, { onShelf: false }],
  ["园丁的一年", "秦立冬", 0, 0, { onShelf: false }],
  ["绝版的钟表铺", "方寸", 0, 0, { onShelf: false, isSoldOut: true }],
];

/** Everything that the stand-in's store holds. */
export const LIBRARY: InventedBook[] = ROWS.map(([title, author, progress, notes, more], index) => ({
  id: `demo-${index + 1}`,
  title: standInTitle(title),
  author,
  progress,
  notes,
  onShelf: true,
  ...more,
}));

const OPENINGS = [
  "走得慢一点，才看得见路边的东西。",
  "人总是先有答案，再去寻找理由。",
  "一座城市的脾气，藏在它的早市里。",
  "真正难的不是开始，而是第二天再来一次。",
  "信写到一半，雨就停了。",
  "把问题说清楚，事情就做完了一半。",
  "河水改道用了一百年，人们忘记它只用了十年。",
  "好的习惯不靠决心，靠的是顺手。",
  "她把日子过得像一锅小火慢炖的汤。",
  "地图上没有的地方，要用脚去问。",
  "记忆不是仓库，而是一条不断重走的小路。",
];
/**
 * Seven endings against eleven openings: the lengths share no factor, so a pair of the two comes
 * back only after 77 numbers.
 */
const ENDINGS = [
  "许多年以后，他才明白这句话的分量。",
  "这件事没有捷径，只有一遍一遍地做。",
  "我们以为的偶然，多半早有来处。",
  "所以不妨先停下来，看看手里已经有什么。",
  "时间会把多余的部分一点点拿走。",
  "剩下的，交给明天早晨。",
  "这并不是退让，而是另一种耐心。",
];
const THOUGHTS = [
  "读到这里停了很久，想起去年的那个决定。",
  "可以用在下周的复盘里：先写问题，再写做法。",
  "不完全同意。有些事就是要趁热做。",
  "和前一章对照着看，作者的态度其实变了。",
  "想把这句抄给朋友。",
];
const CHAPTERS: [title: string, level: number][] = [
  ["序", 1],
  ["第一章 出发", 1],
  ["清晨", 2],
  ["岔路", 2],
  ["第二章 途中", 1],
  ["第三章 回望", 1],
];

/**
 * Wraps around the list, so an index past its end is fine.
 */
const turn = (texts: string[], index: number) => texts[index % texts.length] ?? "";

/** The same sentence for the same number. */
export const passage = (index: number) => standInTitle(turn(OPENINGS, index) + turn(ENDINGS, index));
export const opinion = (index: number) => standInTitle(turn(THOUGHTS, index));
/**
 * Keeps the digits only: demo-12 gives 12. It serves review ids too, and an id without digits
 * gives 0.
 */
export const numberOf = (book: Pick<InventedBook, "id">) => Number(book.id.replace(/\D/g, ""));

export const chaptersOf = (book: InventedBook) =>
  book.isAudio
    ? []
    : CHAPTERS.map(([title, level], index) => ({ external_uid: `${index + 1}`, title, level }));

export const asWeReadBook = (book: InventedBook): WeReadBook => ({
  external_id: book.id,
  title: book.title,
  author: book.author,
  cover: "",
  progress: book.progress,
  finish_reading: book.progress >= 100,
  content_type: book.isAudio ? "audio" : "ebook",
  deep_link: "",
  reader_link: book.readerLink ?? "",
  is_secret: book.isSecret ?? false,
});

/**
 * Note 7 of demo-1 takes passage 13 + 7 = 20; 7 % 4 is 3, so it is a thought, with the passage as
 * its abstract and opinion 8 as its content. It falls in chapter 1 + floor(7 / 6) = 2, and from
 * note 30 on the chapter stays at the last, 6.
 */
function noteOf(book: InventedBook, index: number): WeReadNote {
  const text = passage(numberOf(book) * 13 + index);
  const isThought = index % 4 === 3;
  return {
    external_id: `${book.id}-${index}`,
    item_type: isThought ? "thought" : "highlight",
    chapter_uid: `${Math.min(CHAPTERS.length, 1 + Math.floor(index / 6))}`,
    content: isThought ? opinion(numberOf(book) + index) : text,
    abstract: isThought ? text : "",
  };
}

/**
 * A raised note count only appends notes, so those already synced keep their ids and text.
 */
export const detailOf = (book: InventedBook): WeReadDetail => ({
  book: asWeReadBook(book),
  chapters: chaptersOf(book),
  notes: Array.from({ length: book.notes }, (_, index) => noteOf(book, index)),
});
