import type { Condition } from "../records";

/** The database folds the case of ASCII alone, so the pattern names both cases of every letter. */
function patternOf(text: string) {
  const signs = Array.from(text.replaceAll("\0", ""), (sign) => {
    const cases = [...new Set([sign, sign.toLowerCase(), sign.toUpperCase()])].filter(
      (one) => one.length === sign.length,
    );
    return cases.length > 1 || "*?[".includes(sign) ? `[${cases.join("")}]` : sign;
  });
  return `*${signs.join("")}*`;
}

/** One of these columns of `messages` holds the text, whatever its case. */
export const holdsText = (columns: string[], text: string): Condition => ({
  sql: columns.map((column) => `messages.${column} GLOB ?`).join(" OR "),
  values: columns.map(() => patternOf(text)),
});

export const allOf = (conditions: Condition[]): Condition => ({
  sql: conditions.map(({ sql }) => `(${sql})`).join(" AND ") || "1",
  values: conditions.flatMap(({ values }) => values),
});
