/*
 * Tests the pure rules for the catalogue, the reordering of directories and the reading of
 * addresses. One set of directories and pages serves the catalogue tests, and the same directories
 * serve the drag tests.
 */
import type { KnowledgeDirectory } from "common/knowledge-bases";
import { childrenOf } from "common/knowledge-bases";
import { describe, expect, it } from "vitest";
import { articleRows } from "../testing";
import { readQuery } from "./addresses";
import { bookLines, buildCatalogue, listedPages, wikiRows } from "./catalogue";
import { reorderDirectoryRows } from "./directories";

/**
 * The places count among siblings, so they repeat under different parents, and the array is not in
 * their order: "序言" has place 0 but stands second.
 */
const directories: KnowledgeDirectory[] = [
  { id: 1, path: "产品", sort_order: 1 },
  { id: 2, path: "序言", sort_order: 0 },
  { id: 3, path: "产品/定价", sort_order: 1 },
  { id: 4, path: "产品/体验", sort_order: 0 },
  { id: 5, path: "运营", sort_order: 2 },
  { id: 6, path: "运营/活动", sort_order: 0 },
];
/**
 * "产品/调研" and "技术" have no directory record and exist through their pages alone. "废弃" holds
 * nothing but a trashed page, so no chapter may appear for it.
 */
const pages = articleRows(
  { title: "愿景", folder: "产品" },
  { title: "Onboarding 流程", folder: " 产品 / 体验 / 第三级" },
  { title: "随手记", folder: "" },
  { title: "旧文", folder: "废弃", deleted_at: "2025-03-05 10:00" },
  { title: "访谈", folder: "产品/调研" },
  { title: "缓存", folder: "技术" },
);
const catalogue = buildCatalogue({ pages, directories });
const titles = (rows: { title: string }[]) => rows.map(({ title }) => title);

describe("the catalogue", () => {
  it("orders folders by their records, then those that only pages name, and leaves the trash out", () => {
    expect(bookLines(catalogue.groups).map(({ kind, name }) => `${kind} ${name}`)).toEqual([
      "chapter 序言",
      "chapter 产品",
      "directory 体验",
      "page Onboarding 流程",
      "directory 定价",
      "directory 调研",
      "page 访谈",
      "page 愿景",
      "chapter 运营",
      "directory 活动",
      "chapter 技术",
      "page 缓存",
      "chapter 未分类",
      "page 随手记",
    ]);
  });

  // The search "调研" finds "访谈" by its folder, not by its title. The last case is empty because
  // scope and search must both match.
  it.each([
    ["产品", "", ["愿景", "Onboarding 流程", "访谈"]],
    ["产品/体验", "", ["Onboarding 流程"]],
    ["未分类", "", ["随手记"]],
    ["", "onBOARD", ["Onboarding 流程"]],
    ["", "调研", ["访谈"]],
    ["技术", "访谈", []],
  ])("lists the scope %j with the search %j", (scope, search, expected) => {
    expect(titles(listedPages(catalogue.pages, scope, search))).toEqual(expected);
  });

  it.each([
    ["", "  ", ["愿景", "Onboarding 流程", "访谈"]],
    ["调研", "", ["访谈"]],
    ["", "调研", []],
  ])("gives the wiki's group %j the titles that hold %j", (branch, search, expected) => {
    // Group 1 is "产品", since "序言" has the lower place. The blank search is trimmed to nothing and
    // so matches each title.
    expect(titles(wikiRows(catalogue.groups[1], branch, search))).toEqual(expected);
  });
});

describe("dropping a row of the chapter manager", () => {
  it.each([
    ["the last chapter on the first", 5, 2, "", [5, 2, 1]],
    ["the first chapter on the second", 2, 1, "", [1, 2, 5]],
    ["a directory on its sibling", 3, 4, "产品", [3, 4]],
  ])("moves %s", (_, dragged, target, parent, orderedIds) => {
    const order = reorderDirectoryRows(directories, dragged, target);
    expect(order).toMatchObject({ parent, orderedIds });
    // Reads the order back from the returned rows, so that wrong sort_order values fail even when
    // orderedIds is right.
    expect(childrenOf(order?.directories ?? [], parent).map(({ id }) => id)).toEqual(orderedIds);
  });

  // The first two targets are missing among the siblings of "产品/定价"; the third is the dragged row
  // itself.
  it.each([
    ["a directory on a chapter", 3, 1],
    ["a directory on one of another chapter", 3, 6],
    ["a row on itself", 3, 3],
  ])("ignores %s", (_, dragged, target) => {
    expect(reorderDirectoryRows(directories, dragged, target)).toBeUndefined();
  });
});

// Ids that are not numbers read as 0, and toQuery leaves out a 0 or a missing job, so
// "view=sources" moves on with the view alone. "constructor" is a name that plain objects inherit;
// the lookups must treat it like any unknown view.
it.each([
  ["view=jobs&base=4&job=12", { movedTo: "/knowledge?view=pending&legacy_base=4&legacy_job=12" }],
  ["view=sources", { movedTo: "/knowledge?view=inbox" }],
  ["base=abc&page=x", { baseId: 0, pageId: 0 }],
  ["base=3&view=constructor", { baseId: 3, view: "knowledge", movedTo: undefined }],
])("reads the address %s", (query, expected) => {
  expect(readQuery(query)).toMatchObject(expected);
});
