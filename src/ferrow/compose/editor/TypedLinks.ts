import { combineTransactionSteps, Extension, getChangedRanges } from "@tiptap/core";
import { isHistoryTransaction } from "@tiptap/pm/history";
import type { MarkType, Node } from "@tiptap/pm/model";
import { type EditorState, Plugin, type Transaction } from "@tiptap/pm/state";
import { addressesIn, LONGEST_ADDRESS } from "./addressesIn";

interface Range {
  from: number;
  to: number;
}

/** Where the links of this range lead, with an empty text for what is none. */
function targetsIn(doc: Node, { from, to }: Range, link: MarkType) {
  const targets = new Set<string>();
  doc.nodesBetween(from, to, ({ isText, marks }) => {
    if (isText) targets.add(link.isInSet(marks)?.attrs.href ?? "");
  });
  return targets;
}

/** No program copies an address with Chinese letters: those behind a link that says where it leads are the sentence. */
function isFollowedByText(doc: Node, { from, to }: Range, href: string, link: MarkType) {
  const linked = doc.nodeAt(from);
  const end = from + (linked?.nodeSize ?? 0);
  const own = linked && link.isInSet(linked.marks)?.attrs.href;
  return own === href.slice(0, end - to) && /^\P{ASCII}/u.test(doc.textBetween(end, to));
}

/** The words of a block that a change lies in or borders on. A paragraph may be as long as a book. */
function wordsAround(block: Node, changeStart: number, changeEnd: number) {
  const [first, last] = [Math.max(0, changeStart), Math.min(block.content.size, changeEnd)];
  const textBetween = (from: number, to: number) => block.textBetween(from, to, undefined, "\n");
  const [before = ""] = /\S*$/.exec(textBetween(Math.max(0, first - LONGEST_ADDRESS), first)) ?? [];
  const [after = ""] =
    /^\S*/.exec(textBetween(last, Math.min(block.content.size, last + LONGEST_ADDRESS))) ?? [];
  return { from: first - before.length, text: before + textBetween(first, last) + after };
}

function mendLinks(
  tr: Transaction,
  { doc, selection, schema }: EditorState,
  change: Range,
  isComposing: boolean,
) {
  const { link, code } = schema.marks;
  if (!link || !code) return;
  doc.nodesBetween(change.from, change.to, (block, position) => {
    if (!block.isTextblock || block.type.spec.code) return;
    const start = position + 1;
    const words = wordsAround(block, change.from - start, change.to - start);
    for (const { href, ...place } of addressesIn(words.text)) {
      const range = { from: start + words.from + place.from, to: start + words.from + place.to };
      const isTouched = range.from <= change.to && range.to >= change.from;
      if (!isTouched || doc.rangeHasMark(range.from, range.to, code)) continue;
      if (isFollowedByText(doc, range, href, link)) continue;
      const cameWhole = change.from <= range.from && change.to >= range.to;
      const isAltered = !cameWhole && range.from < change.to && range.to > change.from;
      const targets = targetsIn(doc, range, link);
      // One that was pasted, or stands in a template, may lead elsewhere than it says.
      if (isAltered ? targets.size === 1 && targets.has(href) : !targets.has("")) continue;
      const isBeingWritten = isAltered && selection.head > range.from && selection.head <= range.to;
      // The letters of an input method may become others.
      if (isBeingWritten && isComposing) continue;
      if (isBeingWritten) tr.removeMark(range.from, range.to, link);
      else tr.addMark(range.from, range.to, link.create({ href }));
    }
  });
}

/** Makes a link of an address once the writing has gone on behind it. One that is written anew leads where it says. */
export const TypedLinks = Extension.create({
  name: "typedLinks",
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, state) {
        if (!transactions.some(({ docChanged }) => docChanged) || transactions.some(isHistoryTransaction))
          return null;
        const steps = combineTransactionSteps(before.doc, [...transactions]);
        const { tr } = state;
        const isComposing = transactions.some((transaction) => transaction.getMeta("composition"));
        for (const { newRange } of getChangedRanges(steps)) mendLinks(tr, state, newRange, isComposing);
        return tr.docChanged ? tr : null;
      },
    }),
  ],
});
