/*
 * Searches a book catalogue by title or ISBN and lets the user take a result into the record form.
 * Query, results and progress are kept in the editor store, which also runs the search. Either the
 * results are listed, or, if there are none and the form has a cover, a short note says that the
 * book's data is filled in.
 */
import { Search } from "lucide-react";
import { Button } from "@/core/ui";
import { Cover } from "../../pieces";
import { coverImageUrl } from "../../rules/links";
import { isLongEnough } from "../../rules/year";
import { BookRow } from "../BookRow";
import { useEditor, useEditorStore } from "../state/context";
import { FoldedSection, QueryField } from "./section-pieces";

export function CatalogSection() {
  const { setState, searchCatalogue, takeCatalogBook } = useEditorStore();
  const query = useEditor((state) => state.catalogQuery);
  // While there are results, the note about the cover stays hidden, so a user who searches again
  // sees the list alone.
  const results = useEditor((state) => state.catalogResults);
  const isSearching = useEditor((state) => state.isSearchingCatalog);
  // Read from the form and not from a search result, so a cover that the form already had brings
  // up the note as well.
  const cover = useEditor((state) => state.form.cover);

  return (
    <FoldedSection summary="搜索书籍资料" note="自动补全封面与作者">
      <div className="flex gap-2">
        <QueryField
          aria-label="书名或 ISBN"
          placeholder="书名或 ISBN"
          value={query}
          onChange={({ target }) => setState({ catalogQuery: target.value })}
          onEnter={searchCatalogue}
        />
        <Button
          icon={<Search size={14} />}
          busy={isSearching}
          disabled={!isLongEnough(query)}
          onClick={searchCatalogue}
        >
          搜索
        </Button>
      </div>
      {results.length > 0 && (
        <ul className="-mx-2">
          {results.map((book) => (
            <BookRow
              key={book.id}
              title={book.title}
              cover={coverImageUrl(book.cover)}
              coverText="无封面"
              facts={[book.author || "作者未知", book.publisher, book.published_date]}
              onClick={() => takeCatalogBook(book)}
            />
          ))}
        </ul>
      )}
      {cover && results.length === 0 && (
        <div className="flex items-center gap-3">
          <Cover title="" address={coverImageUrl(cover)} alt="已补全的封面" size="sm" />
          <div>
            <p className="text-sm">书籍资料已补全</p>
            <p className="text-faint text-xs">封面和作者仍可通过重新搜索更换。</p>
          </div>
        </div>
      )}
    </FoldedSection>
  );
}
