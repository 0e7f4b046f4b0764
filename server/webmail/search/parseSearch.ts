const OPERATORS = [
  "from",
  "to",
  "subject",
  "has",
  "is",
  "in",
  "after",
  "before",
  "older_than",
  "newer_than",
  "label",
] as const;

export interface Term {
  /** None for a plain word or a quoted phrase. */
  operator?: (typeof OPERATORS)[number];
  value: string;
}

export type Search = Term | { all: Search[] } | { any: Search[] } | { not: Search };

type Token = Term | "(" | ")" | "AND" | "OR" | "NOT";

/** The database refuses expressions that are much longer or deeper. */
const LONGEST = 1000;
const DEEPEST = 8;

/** Chinese keyboards type the wide colon. */
const OPERATOR = new RegExp(`^(${OPERATORS.join("|")})[:：]\\s*(?=[^\\s)])`, "i");
const endsTerm = (rest: string) => /^($|[\s)])/.test(rest);
const hasPairedQuotes = (text: string) => text.split('"').length % 2 === 1;

/** Quotes inside a phrase are not escaped: it ends at the first one that leaves the others in pairs. */
function phraseLength(text: string): number | undefined {
  if (!text.startsWith('"')) return undefined;
  const ends = [...text.matchAll(/(?!^)"(?=$|[\s)])/g)].map(({ index }) => index + 1);
  const leavingPairs = ends.filter((end) => hasPairedQuotes(text.slice(end)));
  return leavingPairs[0] ?? ends[0];
}

function tokensOf(text: string, labelNames: string[]): Token[] {
  const longestFirst = labelNames.toSorted((one, other) => other.length - one.length);
  const tokens: Token[] = [];
  let [rest, depth] = [text.trim(), 0];

  function take(length: number) {
    const taken = rest.slice(0, length);
    rest = rest.slice(length).trimStart();
    return taken;
  }

  /** Inside a group, the brackets at its end are the group's. */
  const wordLength = () => new RegExp(`^\\S+?(?=\\){0,${depth}}(\\s|$))`).exec(rest)?.[0].length ?? 0;

  function takeTerm(): Term {
    const [lead = "", name] = OPERATOR.exec(rest) ?? [];
    const operator = name?.toLowerCase() as Term["operator"];
    take(lead.length);
    const label = longestFirst.find(
      (one) => rest.toLowerCase().startsWith(one.toLowerCase()) && endsTerm(rest.slice(one.length)),
    );
    if (operator === "label" && label) return { operator, value: take(label.length) };
    const phrase = phraseLength(rest);
    return { operator, value: phrase ? take(phrase).slice(1, -1) : take(wordLength()).replace(/^"|"$/g, "") };
  }

  while (rest) {
    const sign = /^(\(|\)|(AND|OR|NOT)(?=$|[\s()]))/.exec(rest)?.[0];
    if (!sign || (sign === ")" && depth === 0) || (sign === "(" && depth === DEEPEST))
      tokens.push(takeTerm());
    else {
      depth += Number(sign === "(") - Number(sign === ")");
      tokens.push(take(sign.length) as Token);
    }
  }
  return tokens;
}

/**
 * White space and AND mean "and", OR binds tighter, NOT takes the next term or group. It never fails: an operator
 * that lacks an operand is a plain word, and a group that is left open ends with the text.
 */
export function parseSearch(text: string, labelNames: string[] = []): Search {
  const tokens = tokensOf(text.slice(0, LONGEST).replaceAll("\0", ""), labelNames);
  const hasOperandAt = (index: number) => tokens.length > index && tokens[index] !== ")";
  const takeOperator = (word: Token) => tokens[0] === word && hasOperandAt(1) && tokens.shift();

  function operand(): Search {
    if (takeOperator("NOT")) {
      const denied = operand();
      return "not" in denied ? denied.not : { not: denied };
    }
    const token = tokens.shift() as Token;
    if (token !== "(") return typeof token === "string" ? { value: token } : token;
    const group = all();
    tokens.shift();
    return group;
  }

  function any(): Search {
    const parts = [operand()];
    while (takeOperator("OR")) parts.push(operand());
    return parts.length > 1 ? { any: parts } : (parts[0] as Search);
  }

  function all(): Search {
    const parts: Search[] = [];
    while (hasOperandAt(0)) {
      if (parts.length > 0) takeOperator("AND");
      parts.push(any());
    }
    return { all: parts.flatMap((part) => ("all" in part ? part.all : part)) };
  }

  return all();
}
