import {
  Extension,
  getMarkType,
  getNodeType,
  markInputRule,
  markPasteRule,
  nodeInputRule,
  textblockTypeInputRule,
  wrappingInputRule,
} from "@tiptap/core";

/** Signs that hold on to words. In "2 ** 3 ** 2" and in "a == b && c == d" they are something else. */
const AROUND_WORDS = {
  bold: String.raw`(?:^|\s)(\*\*((?=[^*]*\p{L})(?!\s)[^*]+(?<!\s))\*\*)`,
  highlight: String.raw`(?:^|\s)(==((?=[^=]*\p{L})(?!\s)[^=]+(?<!\s))==)`,
};

/** A year begins a date, not a list; a plus belongs to a sum. */
const BULLET = /^\s*[-*]\s$/;
const NUMBER = /^(\d{1,3})\.\s$/;
const CODE = /^```([a-z]+)?\s$/;
/** Nothing else may stand in the line: "------ 原始邮件 ------" is a heading. */
const RULE = /^(?:---|—-|___|\*\*\*)\s$/;

/**
 * Which signs become formatting when they are typed or pasted, with the few rules of the editor kit that `KEPT_RULES`
 * names. The kit's others take ordinary text for it: "2 * 3 * 4", "__init__", "好的~~谢谢~~".
 */
export const TypedFormats = Extension.create({
  name: "typedFormats",
  addInputRules() {
    const { schema } = this.editor;
    return [
      ...Object.entries(AROUND_WORDS).map(([name, signs]) =>
        markInputRule({ find: new RegExp(`${signs}$`, "u"), type: getMarkType(name, schema) }),
      ),
      wrappingInputRule({ find: BULLET, type: getNodeType("bulletList", schema) }),
      wrappingInputRule({
        find: NUMBER,
        type: getNodeType("orderedList", schema),
        getAttributes: ([, number]) => ({ start: Number(number) }),
        joinPredicate: ([, number], list) => list.childCount + list.attrs.start === Number(number),
      }),
      textblockTypeInputRule({
        find: CODE,
        type: getNodeType("codeBlock", schema),
        getAttributes: ([, language]) => ({ language }),
      }),
      nodeInputRule({ find: RULE, type: getNodeType("horizontalRule", schema) }),
    ];
  },
  addPasteRules() {
    const { schema } = this.editor;
    return Object.entries(AROUND_WORDS).map(([name, signs]) =>
      markPasteRule({ find: new RegExp(signs, "gu"), type: getMarkType(name, schema) }),
    );
  },
});

export const KEPT_RULES = ["heading", "blockquote", "taskItem", "code"];
