/*
 * Checks how applying filters, running searches and removing chips change the search text and the
 * chips together. The real store and filter functions are used, while the server call, the address
 * and the closing of the palette are replaced. Each test starts from a single chip, label:Work, so
 * the expected texts and counts include it unless the test removes it.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { store } from "../core/data/view-state";
import { searchAtom } from "../core/search/search-state";
import { activeFiltersAtom, clearAllFilters } from "./active-filters";
import { builderFilters, createFilter, rangeFilter } from "./search-filters";
import { applyFilters, applySearch, removeActiveFilter, runSearch } from "./searching";

/**
 * vi.mock is lifted above the imports, so its factory can use only what vi.hoisted has made by
 * then.
 */
const { generate } = vi.hoisted(() => ({ generate: vi.fn() }));
vi.mock("../core/rpc", () => ({ rpcClient: { ai: { generateSearchQuery: { mutate: generate } } } }));
vi.mock("../core/address", () => ({ setAddressKeys() {} }));
vi.stubGlobal("location", { pathname: "/ferrow/mail/inbox" });
vi.mock("./palette-state", () => ({ closePalette() {} }));

const WORK = createFilter("label", "label:Work", "Label: Work", "work");
const status = (value: string) => createFilter("status", value, value);
const searched = () => store.get(searchAtom).value;
const chips = () => store.get(activeFiltersAtom).map(({ display }) => display);

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  // The store is shared by all the tests, so what one leaves behind must be cleared before the
  // next.
  clearAllFilters();
  applyFilters(WORK);
});

test("the newest text stands first, the other chips follow in their order, and each type has one", async () => {
  applyFilters(status("is:unread"));
  await runSearch("budget", false);
  applyFilters(status("is:starred"));
  // is:starred has replaced is:unread, as both are of type status, and budget falls behind the
  // label now that it is no longer the newest.
  expect(searched()).toBe("is:starred label:Work budget");
  await runSearch("invoice", false);
  // The highlight holds the typed words without the terms of the other chips.
  expect(store.get(searchAtom)).toMatchObject({
    value: "invoice label:Work is:starred",
    highlight: "invoice",
  });
  expect(chips()).toEqual(["Label: Work", "is:starred", 'Search: "invoice"']);
});

// The count includes the label chip, so 1 means no new one. A leading blank does not hide the
// operator, but a capital letter does.
test.each([
  [" is:unread", 1],
  ["Is:unread", 2],
])("a text that begins with an operator gets no chip: %j", (text, count) => {
  applySearch(text);
  expect(chips()).toHaveLength(count);
});

test("a search that was saved with its chips names each of them once", async () => {
  await runSearch("budget", false);
  applySearch("label:Work budget");
  // The saved text names the label, which already has a chip, and still neither term appears
  // twice.
  expect(searched()).toBe("label:Work budget");
});

test("the builder's parts are chips of their own, until the next ones are built", () => {
  // This to:bob must be gone after the next build, while the label, which did not come from the
  // builder, stays.
  applyFilters(...builderFilters({ to: "bob" }));
  applyFilters(
    ...builderFilters({
      before: "2024-03-01",
      "is:unread": "true",
      "is:starred": "",
      subject: "周 报",
      from: "ann",
    }),
  );
  // The terms follow the order of the filter table, not that of the fields above. The empty
  // is:starred is left out, which makes four chips beside the label.
  expect(searched()).toBe('from:ann subject:"周 报" is:unread before:2024/03/01 label:Work');
  expect(chips()).toHaveLength(5);
});

test("a chip that is removed takes its own term out of the search", () => {
  // Months count from 0, so these are 5 January and 1 February.
  applyFilters(rangeFilter(new Date(2024, 0, 5), new Date(2024, 1, 1)));
  expect(chips()).toEqual(["Label: Work", "Jan 5 - Feb 1, 2024"]);
  removeActiveFilter(WORK);
  expect(searched()).toBe("after:2024/01/05 before:2024/02/01");
});

test("an AI search runs one at a time, replaces the text, and changes nothing when it fails", async () => {
  // The first request fails and the second succeeds.
  generate.mockRejectedValueOnce(new Error("down")).mockResolvedValueOnce({ query: "subject:budget" });
  // The plain search starts while the AI request is under way and is dropped, so neither call
  // leaves a trace in the state checked next.
  await Promise.all([runSearch("about budget", true), runSearch("meanwhile", false)]);
  expect([searched(), chips()]).toEqual(["label:Work", ["Label: Work"]]);
  await runSearch("about budget", true);
  // The generated query is now the whole text, though the label keeps its chip; the highlight is
  // the word without its operator.
  expect(store.get(searchAtom)).toMatchObject({ value: "subject:budget", highlight: "budget" });
  expect(chips()).toEqual(["Label: Work", 'AI Search: "about budget"']);
});
