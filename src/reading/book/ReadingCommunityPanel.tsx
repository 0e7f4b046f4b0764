// biome-ignore-all lint/suspicious/noArrayIndexKey: relayed entries need have no id, and they hold no state
import type { ReadingChapter } from "common/reading";
import type { ReactNode } from "react";
import { Badge, Button, LoadingState, Notice, Select } from "@/core/ui";
import { QuietLine } from "../pieces";
import { listOf, type Official, objectOf, reviewIdOf, reviewIn, textOf } from "../rules/official";
import { useReading, useReadingStore } from "../state/context";
import { isBusy } from "../state/state";

/**
 * The position is the value that is sent as reviewListType, so the order is part of the request:
 * “推荐” is 1 and “最新” is 3. A new type in the middle would shift the ones after it.
 */
const REVIEW_TYPES = ["全部", "推荐", "负面", "最新", "一般"];

/**
 * Choosing a chapter or a review type only notes it in the store; a button then sends the request.
 * Whatever comes back lands in officialData and is drawn by Opinions, with the error and loading
 * state beside it rather than in its place.
 */
export function ReadingCommunityPanel({ bookId, chapters }: { bookId: number; chapters: ReadingChapter[] }) {
  const { setState, loadOfficialData, loadMoreReviews } = useReadingStore();
  const chapterUid = useReading((state) => state.chapterUid);
  const reviewListType = useReading((state) => state.reviewType);
  const data = useReading((state) => state.officialData);
  const error = useReading((state) => state.officialError);
  const isLoading = useReading((state) => state.officialLoading);
  const busy = useReading(isBusy);
  // The empty choice “全部章节” becomes 0. Only the popular passages can be asked for that way, as the
  // heat button needs a chosen chapter.
  const ofChapter = { book_id: bookId, chapterUid: chapterUid || 0 };

  return (
    <div className="mt-4 flex flex-col gap-2">
      <div className="flex flex-wrap gap-x-6 gap-y-2">
        <div className="flex min-w-0 gap-2">
          <Select
            aria-label="章节"
            value={chapterUid}
            onChange={({ target }) => setState({ chapterUid: target.value })}
            className="w-40 min-w-0"
          >
            <option value="">全部章节</option>
            {chapters.map(({ id, external_uid, title }) => (
              <option key={id} value={external_uid}>
                {title}
              </option>
            ))}
          </Select>
          <Button disabled={busy} onClick={() => loadOfficialData("popular", ofChapter)}>
            热门划线
          </Button>
          <Button disabled={busy || !chapterUid} onClick={() => loadOfficialData("heat", ofChapter)}>
            章节热度
          </Button>
        </div>
        <div className="flex gap-2">
          <Select
            aria-label="书评类型"
            value={reviewListType}
            onChange={({ target }) => setState({ reviewType: target.value })}
            className="w-32"
          >
            {REVIEW_TYPES.map((type, value) => (
              <option key={type} value={value}>
                {type}点评
              </option>
            ))}
          </Select>
          <Button
            disabled={busy}
            onClick={() => loadOfficialData("reviews", { book_id: bookId, reviewListType })}
          >
            查看书评
          </Button>
        </div>
      </div>
      <p className="text-faint text-xs">公开读者观点与个人笔记分开展示。热门划线按接口提供的固定范围展示。</p>
      {error && <Notice tone="danger">{error}</Notice>}
      {data && <Opinions bookId={bookId} data={data} />}
      {isLoading && <LoadingState label="正在读取公开内容…" />}
      {Boolean(data?.reviewsHasMore && data.next_cursor) && (
        <Button disabled={busy} onClick={loadMoreReviews} className="mt-2 self-center">
          更多点评
        </Button>
      )}
    </div>
  );
}

/**
 * The text is the one part that must be there. A badge, an author and a button as children each
 * appear only when given.
 */
interface OpinionProps {
  badge?: string;
  text: string;
  by?: string;
  children?: ReactNode;
}

/**
 * The span stays even when the author is empty, because the row pushes its two ends apart and the
 * button would otherwise move to the left. With neither author nor button the whole row is left
 * out.
 */
const Opinion = ({ badge, text, by, children }: OpinionProps) => (
  <article className="flex flex-col gap-2 border-line border-b py-3">
    {badge && <Badge className="self-start">{badge}</Badge>}
    <p className="wrap-anywhere max-w-3xl whitespace-pre-wrap">{text}</p>
    {(by || children) && (
      <div className="-mr-2 flex items-center justify-between text-faint text-xs">
        <span>{by}</span>
        {children}
      </div>
    )}
  </article>
);

/**
 * Draws any of the answers that the panel can receive. The fields present in the data decide what
 * appears, not the request that was made, so a new kind of answer needs a branch here and a place
 * in the check for empty content.
 */
function Opinions({ bookId, data }: { bookId: number; data: Official }) {
  const { loadOfficialData } = useReadingStore();
  const busy = useReading(isBusy);
  const [popular, reviews] = [listOf(data.items), listOf(data.reviews)];
  // A single opinion comes either as a review object or as HTML, and one of the two is enough.
  const isSingle = Boolean(data.review || data.htmlContent);
  const authorOf = (review: Official) => textOf(objectOf(review.author).name);
  // Makes a button for a further request from within an answer. Its arguments take their types
  // from loadOfficialData, so a change there is checked at each use of this helper.
  const follow = (label: string, ...request: Parameters<typeof loadOfficialData>) => (
    <Button kind="quiet" size="sm" disabled={busy} onClick={() => loadOfficialData(...request)}>
      {label}
    </Button>
  );

  // An entry with pageReviews is a group of thoughts about one passage and gets a heading with its
  // own list. Any other entry is a single public review.
  function review(entry: Official, index: number) {
    if (entry.pageReviews) {
      return (
        <section key={index} className="pt-3">
          <h2 className="font-semibold">该段下的公开想法</h2>
          {listOf(entry.pageReviews).map((opinion, index) => (
            <Opinion key={index} text={textOf(reviewIn(opinion).content)} by={authorOf(reviewIn(opinion))}>
              {follow("想法详情", "single", { reviewId: opinion.reviewId })}
            </Opinion>
          ))}
        </section>
      );
    }
    // The entry may wrap the review, so the text and the author are read through reviewIn. Without
    // an id there is nothing to ask for, and the details button is left out.
    const [own, reviewId] = [reviewIn(entry), reviewIdOf(entry)];
    // Stars arrive as a number that is divided by 20: 100 shows as 5 星 and 90 as 4.5 星. A missing
    // value becomes NaN, which is not above 0, so no stars are shown.
    const by = `${authorOf(own) || "读者"}${Number(own.star) > 0 ? ` · ${Number(own.star) / 20} 星` : ""}`;
    return (
      <Opinion key={index} badge="公开点评" text={textOf(own.content) || "此条暂无文本"} by={by}>
        {reviewId && follow("查看详情", "single", { reviewId })}
      </Opinion>
    );
  }

  // The hint needs all the known fields to be without content. An answer that holds just a single
  // opinion or just underlines must get past this point.
  if (popular.length + reviews.length === 0 && !isSingle && !data.underlines) {
    return <QuietLine>暂无可展示的公开内容。</QuietLine>;
  }
  // The content of the review goes first. Only when it is empty is the HTML used, with its tags
  // cut out: "<p>好<b>书</b></p>" becomes "好书". The result is drawn as plain text.
  const singleText =
    textOf(objectOf(data.review).content) || textOf(data.htmlContent).replace(/<[^>]*>/g, "");
  // A popular passage passes on its own chapterUid and range, so its discussion fits the passage
  // even if another chapter has been chosen in the select since.
  return (
    <div>
      {popular.map(({ totalCount, markText, chapterUid, range }, index) => (
        <Opinion key={index} badge={`公开热门划线 · ${textOf(totalCount) || "—"} 人`} text={textOf(markText)}>
          {follow("展开该段下的想法", "discussion", { book_id: bookId, chapterUid, range })}
        </Opinion>
      ))}
      {reviews.map(review)}
      {listOf(data.underlines).map(({ range, count }, index) => (
        <Opinion key={index} text={`位置 ${textOf(range)} · ${textOf(count)} 人划线`} />
      ))}
      {isSingle && <Opinion badge="公开想法详情" text={singleText || "暂无可展示的文字"} />}
    </div>
  );
}
