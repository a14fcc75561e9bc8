// Markdown as people and agents mean it: the parser's own rules, each of which asks first whether
// its mark is meant, and a few more.

import {
  blockQuote,
  codeFenced,
  codeText,
  content,
  headingAtx,
  htmlFlow,
  labelEnd,
  list,
  setextUnderline,
  thematicBreak,
} from "micromark-core-commonmark";
import { gfm } from "micromark-extension-gfm";
import type {
  Code,
  Construct,
  Effects,
  Extension,
  State,
  TokenizeContext,
} from "micromark-util-types";
import "./event-edits.ts";
import type { Meaning, Stretch } from "./meaning.ts";

declare module "micromark-util-types" {
  interface TokenTypeMap {
    run: "run";
    words: "words";
    stretch: "stretch";
    stretchData: "stretchData";
  }
  interface Token {
    /** What stands there instead of marks. */
    _stretch?: Stretch;
  }
  interface ContainerState {
    /** So many blanks stand before the number of an item. */
    indent?: number;
  }
}

const extensions = gfm();
const [table] = Object.values(extensions.flow ?? {}).flat() as [Construct];
// Addresses of mail are found among words later, without a stop at each of these.
for (const rules of Object.values(extensions.text ?? {}) as Construct[][])
  rules.splice(0, rules.length, ...rules.filter(({ name }) => name !== "emailAutolink"));

/** These come back with a question, or not at all. */
const replaced: Extension = {
  disable: {
    null: [
      ...["list", "blockQuote", "headingAtx", "setextUnderline", "thematicBreak", "codeFenced"],
      ...["htmlFlow", "table", "definition", "attention", "strikethrough", "labelEnd"],
      ...["gfmFootnoteDefinition", "gfmFootnoteCall", "gfmPotentialFootnoteCall"],
    ],
  },
};

const isLineEnd = (code: Code) => code !== null && code < -2;
const isBlank = (code: Code) => code === 32 || code === -1 || code === -2;
const withCodes = (signs: string, value: Construct | Construct[]) =>
  Object.fromEntries([...signs].map((sign) => [sign.charCodeAt(0), value]));
const inBlanks = (value: Construct) => ({ [-2]: value, [-1]: value, 32: value });

type Question = (this: TokenizeContext, at: number) => boolean;

function asked(rule: Construct, isMeant: Question): Construct {
  const { name: _isDisabled, ...others } = rule;
  return {
    ...others,
    tokenize(effects, ok, nok) {
      return isMeant.call(this, this.now().offset)
        ? rule.tokenize.call(this, effects, ok, nok)
        : nok;
    },
  };
}

/** A container's next line tries the rule that it began with, which it knows by its old name. */
function container(rule: Construct, isMeant: Question, goesOn: Question = () => true): Construct {
  const mine: Construct = asked({ ...rule, tokenize: withOwnRules(rule) }, isMeant);
  const next = { tokenize: withOwnRules(rule.continuation as Construct) };
  function withOwnRules({ tokenize }: Construct): Construct["tokenize"] {
    const own = (tried: unknown) =>
      tried === rule ? mine : tried === thematicBreak ? asked(thematicBreak, () => true) : tried;
    return function (effects, ok, nok) {
      const attempt = (tried: never, ...states: [State, State]) =>
        effects.attempt(own(tried) as never, ...states);
      const check = (tried: never, ...states: [State, State]) =>
        effects.check(own(tried) as never, ...states);
      return tokenize.call(this, { ...effects, attempt, check } as Effects, ok, nok);
    };
  }
  return Object.assign(mine, { continuation: asked(next, goesOn) });
}

export function grammarOf(meaning: Meaning): Extension[] {
  const { writing } = meaning;
  const { isByPerson } = writing;

  /** Lines that belong to lists. */
  const listed = new Set<number>();
  const item = container(
    list,
    function (at) {
      const isNumber = /^\d+[.)]/.test(meaning.lineAt(at));
      if (this.containerState && isNumber) this.containerState.indent = indentOf(this);
      return !meaning.isWithin(at) && meaning.isItem(at);
    },
    function (at) {
      listed.add(this.now().line);
      nestNearer(this, meaning.lineAt(at), meaning.lineAbove(at) === "");
      return true;
    },
  );
  const quote = container(blockQuote, function (at) {
    return Boolean(this.containerState?.open || !meaning.isWithin(at)) && meaning.isQuote(at);
  });
  /** The blocks that are being read. */
  let blocks: TokenizeContext | undefined;
  const isApart = (at: number) =>
    !meaning.isWithin(at) && !blocks?.currentConstruct?.concrete && meaning.isApart(at);
  let lastApart = "";
  /** What stands below a list or quote, but not in it: a container without marks of its own. */
  const apart: Construct = {
    ...asked({ tokenize: (_effects, ok) => ok }, function (at) {
      const place = `${at} ${this.events.length}`;
      // The parser goes on to look for containers in this one.
      if (place === lastApart || !isApart(at)) return false;
      lastApart = place;
      return true;
    }),
    continuation: asked({ tokenize: (_effects, ok) => ok }, (at) => !isApart(at)),
    exit: () => undefined,
  };
  const block = (rule: Construct, isMeant: Question = () => true) =>
    asked(rule, function (at) {
      blocks = this;
      return !meaning.isWithin(at) && !meaning.isBegun(at) && isMeant.call(this, at);
    });
  const heading = block(headingAtx, function (at) {
    const indent = indentOf(this);
    return listed.has(this.now().line) || meaning.isHeading(at, indent, this.interrupt === true);
  });
  const parting = block(thematicBreak, function (at) {
    return !this.interrupt || meaning.isUnderline(at);
  });
  const underline = block(setextUnderline, (at) => meaning.isUnderline(at));
  const html = block(htmlFlow, (at) => meaning.tagEnd(at) !== undefined);
  const fence = block(withInnerCode(meaning), (at) => meaning.isFence(at));

  const untilEnd = (kind: Stretch["kind"], isMeant: Question): Construct => ({
    tokenize(effects, ok, nok) {
      const isBegun = isMeant.call(this, this.now().offset);
      return isBegun ? stretch(this, effects, ok, { kind, end: meaning.text.length }) : nok;
    },
  });
  /** Its first words are yet to come. */
  const begun = untilEnd("hidden", function (at) {
    return meaning.isBegun(at, !this.interrupt);
  });
  const begunTable = untilEnd("table", (at) => !meaning.isWithin(at) && meaning.isBegunTable(at));
  // Below the name of a folder, its rule may as well become something else.
  const tables = block(nextTable(meaning), (at) => {
    const line = meaning.lineAt(at);
    return line.startsWith("|") || !meaning.isBegun(at + line.length + 1);
  });
  const words = paragraph(meaning, () => true);
  const indented = paragraph(meaning, function (at) {
    const isFree = meaning.lineStart(at) === at && !listed.has(this.now().line);
    return isFree && isByPerson === true && meaning.isIndented(at);
  });

  const sign: Construct = {
    tokenize(effects, ok, nok) {
      const found = meaning.stretchAt(this.now().offset);
      return found ? stretch(this, effects, ok, found) : nok;
    },
  };
  const names = [...(writing.links?.keys() ?? [])].map((name) => name.toUpperCase());
  const linkEnd = asked(labelEnd, function () {
    const { defined } = this.parser;
    if (defined.length === 0) defined.push(...names);
    return true;
  });
  /** A sign that means nothing is a piece of its own: the parser joins its own one by one. */
  const plain: Construct = {
    tokenize(effects, ok) {
      return stretch(this, effects, ok, { kind: "text", end: this.now().offset + 1 });
    },
  };
  /** The blanks behind it are words unless they place the next line in a list. */
  const lineEnd: Construct = {
    tokenize(effects, ok, nok) {
      if (!(isByPerson || writing.areWords) || listed.has(this.now().line + 1)) return nok;
      return (code) => {
        effects.enter("lineEnding");
        effects.consume(code);
        effects.exit("lineEnding");
        return ok;
      };
    },
  };
  const text: Extension["text"] = {
    ...withCodes("\\$&@＠﹫", sign),
    ...withCodes("h", {
      ...sign,
      previous: (code) => !/[a-z]/i.test(String.fromCharCode(code ?? 0)),
    }),
    ...withCodes("<[!", [sign, { ...plain, add: "after" }]),
    ...withCodes("]", [sign, linkEnd, plain]),
    ...withCodes("`", { ...sign, previous: codeText.previous as never }),
    ...withCodes("*_~", sign),
    [-2]: sign,
    [-3]: lineEnd,
    [-4]: lineEnd,
    [-5]: lineEnd,
  };
  if (writing.areWords)
    return [extensions, replaced, { flowInitial: inBlanks(words), flow: { null: words }, text }];
  return [
    extensions,
    replaced,
    {
      document: { ...withCodes("*+-0123456789", item), ...withCodes(">", quote), null: apart },
      flowInitial: inBlanks(indented),
      flow: {
        ...withCodes("#", heading),
        ...withCodes("*_", block(thematicBreak)),
        ...withCodes("-", [underline, parting]),
        ...withCodes("=", underline),
        ...withCodes("<", html),
        ...withCodes("`~", fence),
        null: [begun, tables, begunTable, words],
      },
      text,
    },
  ];
}

/** So many letters as one piece, and each end of a line among them. */
function stretch(context: TokenizeContext, effects: Effects, ok: State, found: Stretch): State {
  const { kind, end } = found;
  const type = kind === "text" ? "words" : kind === "run" ? "run" : "stretchData";
  const isWhole = type === "stretchData";
  const isOver = (code: Code) => code === null || (code !== -1 && context.now().offset >= end);
  const inside: State = (code) => {
    if (isLineEnd(code) || isOver(code)) {
      effects.exit(type);
      return between(code);
    }
    effects.consume(code);
    return inside;
  };
  const between: State = (code) => {
    if (isOver(code)) {
      if (isWhole) effects.exit("stretch");
      return ok(code);
    }
    effects.enter(isLineEnd(code) ? "lineEnding" : type);
    if (!isLineEnd(code)) return inside(code);
    effects.consume(code);
    effects.exit("lineEnding");
    return between;
  };
  return (code) => {
    if (isWhole) effects.enter("stretch", { _stretch: found });
    return between(code);
  };
}

function indentOf({ events }: TokenizeContext): number {
  const [, token] = events.at(-1) ?? [];
  return token?.type === "linePrefix" ? token.end.offset - token.start.offset : 0;
}

/**
 * What belongs to an item stands where its words begin. Below "10. " that is one place farther than
 * below "9. ", which agents forget; and people put two blanks before it below any number.
 */
function nestNearer({ containerState }: TokenizeContext, line: string, isBelowBlank: boolean) {
  if (containerState?.type !== "listOrdered") return;
  const [found, { length: indent } = "", mark] =
    /^( *)(?:([-*+]|\d{1,9}[.)]) +)?(?!`{3}|~{3})\S/.exec(line) ?? [];
  const size = Number(containerState.size);
  const isInside = indent > Math.max(1, containerState.indent ?? 0);
  const isNear = found !== undefined && isInside && indent < size && size <= 4 * indent;
  // Two blanks before another number only set it below the others.
  const isInner = mark ? !/^\d/.test(mark) || /^1\D/.test(mark) : isBelowBlank;
  if (isNear && isInner) containerState.size = indent;
}

/**
 * Tables right below each other begin otherwise. To the parser, any words are one more row; and it
 * looks for a table in each line, while the next one may already begin a list within a formula.
 */
function nextTable(meaning: Meaning): Construct {
  return {
    ...table,
    tokenize(effects, ok, nok) {
      const { line, offset } = this.now();
      const [, above] =
        this.events.findLast(([, { type }]) => !/^line(?:Ending|Prefix)$/.test(type)) ?? [];
      const isBelowRow = /^table/.test(above?.type ?? "") && !this.parser.lazy[line];
      if (isBelowRow && meaning.isNextRow(offset))
        return table.tokenize.call(this, effects, ok, nok);
      if (!meaning.hasRuleBelow(offset)) return nok;
      const context = Object.create(this, { events: { value: [] } });
      return table.tokenize.call(context, effects, ok, nok);
    },
  };
}

/** A paragraph whose lines go on where a formula or code in them does. */
function paragraph(meaning: Meaning, isMeant: Question): Construct {
  return {
    ...content,
    tokenize(effects, ok, nok) {
      if (this.interrupt || !isMeant.call(this, this.now().offset)) return nok;
      const check: Effects["check"] = (rule, more, end) => (code) => {
        const next: State = (found) => {
          // Below a quote, the parser would look for its paragraph through all lines above.
          this.parser.lazy[this.now().line + 1] = false;
          return more(found);
        };
        const goesOn = meaning.goesOnBehind(this.now().offset);
        return (effects.check(goesOn ? moreWords : rule, next, end) as State)(code);
      };
      return content.tokenize.call(this, { ...effects, check }, ok, nok);
    },
  };
}

const moreWords: Construct = {
  partial: true,
  tokenize(effects, ok, nok) {
    const blanks: State = (code) => {
      if (!isBlank(code) && !isLineEnd(code)) return (code === null ? nok : ok)(code);
      effects.consume(code);
      return blanks;
    };
    return blanks;
  },
};

/** The marks of code within a page of markdown don't end that page. */
function withInnerCode(meaning: Meaning): Construct {
  return {
    ...codeFenced,
    tokenize(effects, ok, nok) {
      const end = meaning.innerCodeEnd(this.now().offset);
      const attempt: Effects["attempt"] = (rule, closes, goesOn) => (code) =>
        this.now().offset + 1 < end
          ? (goesOn as State)(code)
          : (effects.attempt(rule, closes, goesOn) as State)(code);
      return codeFenced.tokenize.call(this, end ? { ...effects, attempt } : effects, ok, nok);
    },
  };
}
