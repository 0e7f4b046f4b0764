/*
 * Checks and tidies what the reading pages send, before other code works with it. Values from a
 * query string arrive as text and are coerced to numbers, while most numbers in a JSON body must
 * already be numbers. The year record is described once, and the forms for changing and adding one
 * are derived from it, so a rule changed there holds for both.
 */
import { type ReadingYearRecord, YEAR_RECORD_LIMITS, type YearRecordForm } from "common/reading";
import { z } from "zod";

/**
 * Takes "12" as 12 and refuses "0", "1.5" and the empty string, which coerces to 0.
 */
const numberInQuery = z.coerce.number().int().positive();
/**
 * Trims before measuring, so outer spaces do not count and a later min(1) refuses blanks.
 */
const words = z.string().trim().max(200, "搜索内容最多 200 个字");
/**
 * Lets an id come as a number or as text and hands on text: 3 becomes "3".
 */
const asText = z.union([z.string(), z.number()]).transform(String);

export const connectionBody = z.object({
  api_key: z.string().trim().min(1, "请输入微信读书授权码").max(2000),
});
export const syncBody = z.object({ book_id: z.int().optional(), resume: z.boolean().optional() });
export const tagsBody = z.object({
  tags: z.array(z.string().max(100, "每个标签最多 100 个字")).max(100, "标签最多 100 个"),
});

/**
 * Each filter may be missing. A limit of 500 is lowered to 200, not refused.
 */
export const itemQuery = z
  .object({
    q: words,
    book_id: numberInQuery,
    type: z.enum(["highlight", "thought"]),
    before: numberInQuery,
    limit: numberInQuery.transform((limit) => Math.min(limit, 200)),
  })
  .partial();
export const searchQuery = z.object({ q: words.min(1, "请输入要搜索的内容") });

const ofChapter = { book_id: z.int(), chapterUid: asText.default("0") };
/**
 * The kind decides which other fields are checked. The book is named here by our own numeric id,
 * whereas WeReadQuestion wants the external one, so it has to be looked up in between.
 */
export const officialQuestion = z.discriminatedUnion("kind", [
  z.object({
    kind: z.literal("stats"),
    mode: z.enum(["weekly", "monthly", "annually", "overall"]),
    baseTime: z.int().min(-1e11, "统计日期有误").max(1e12, "统计日期有误").default(0),
  }),
  z.object({ kind: z.enum(["popular", "heat"]), ...ofChapter }),
  z.object({ kind: z.literal("discussion"), ...ofChapter, range: asText }),
  z.object({
    kind: z.literal("reviews"),
    book_id: z.int(),
    reviewListType: z.coerce.number().int().min(0).max(4).default(0),
    maxIdx: z.int().min(0).default(0),
  }),
  z.object({ kind: z.literal("single"), reviewId: asText }),
]);

const year = z.coerce
  .number()
  .int()
  .min(2000, "年份应在 2000 到 2100 之间")
  .max(2100, "年份应在 2000 到 2100 之间");
/**
 * Turns null into an empty string. In a partial form a missing field stays missing, so a patch
 * does not blank what it leaves out.
 */
const orEmpty = (text: z.ZodString) => text.nullable().transform((given) => given ?? "");

export const yearQuery = z.object({ year });
/**
 * The finishing month may carry a day, which is cut off: 2024-03-15 is kept as 2024-03. Month 13
 * is refused, while null and the empty string pass.
 */
const yearRecord = z.object({
  year,
  book_id: z.int().nullable(),
  title: z
    .string()
    .trim()
    .min(1, "书名不能为空")
    .max(YEAR_RECORD_LIMITS.title, `书名最多 ${YEAR_RECORD_LIMITS.title} 个字`),
  author: orEmpty(
    z.string().trim().max(YEAR_RECORD_LIMITS.author, `作者最多 ${YEAR_RECORD_LIMITS.author} 个字`),
  ),
  cover: orEmpty(z.string().max(2000)),
  status: z.enum(["planned", "reading", "finished", "skipped"]),
  rating: z.int().min(1).max(5).nullable(),
  finished_on: z
    .string()
    .regex(/^([1-9]\d{3}-(0[1-9]|1[0-2])(-\d\d)?)?$/, "读完月份有误，应写作 2024-03")
    .transform((month) => month.slice(0, 7))
    .nullable(),
}) satisfies z.ZodType<Pick<ReadingYearRecord, keyof YearRecordForm | "year">>;

const yearRecordPatch = yearRecord.partial();
export const yearRecordChange = yearRecordPatch.extend({ expected_revision: z.int().nullish() });
/**
 * Only the year and the title are demanded; the other fields stay optional.
 */
export const newYearRecord = yearRecordPatch.required({ year: true, title: true });

export const matchBody = z.object({ title: words.min(1, "书名不能为空"), author: words.default("") });
export const linkBody = z.object({ external_id: z.string().min(1).max(200) });
