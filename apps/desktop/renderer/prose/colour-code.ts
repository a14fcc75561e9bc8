// Finds the colours of code, some lines at a time. The first line of a language takes a
// while, since all its patterns are made for it, so this runs in a worker. The patterns are
// the platform's own regular expressions: the page policy allows no WebAssembly.

import type { Grammar, GrammarState, HighlighterCore, ThemedToken } from "shiki/core";
import type { CodeLine } from "./colour-requests.ts";

const themes = { light: "github-light", dark: "github-dark" };
/** Its grey of comments is too near our dark ground. */
const colorReplacements = { "github-dark": { "#6a737d": "#959da5" } };

interface Loaded {
  readonly core: HighlighterCore;
  readonly languages: Readonly<Record<string, LanguageImport>>;
}
type LanguageImport = () => Promise<{ default: Parameters<HighlighterCore["loadLanguage"]>[0] }>;

async function load(): Promise<Loaded> {
  const [
    { createHighlighterCore },
    { createJavaScriptRegexEngine },
    { bundledLanguages },
    light,
    dark,
  ] = await Promise.all([
    import("shiki/core"),
    import("shiki/engine/javascript"),
    import("shiki/langs"),
    import("shiki/themes/github-light.mjs"),
    import("shiki/themes/github-dark.mjs"),
  ]);
  const core = await createHighlighterCore({
    themes: [light.default, dark.default],
    engine: createJavaScriptRegexEngine({ forgiving: true }),
  });
  // Texts name languages as they like: "constructor" must not find what every object has.
  return { core, languages: Object.assign(Object.create(null), bundledLanguages) };
}

let loading: Promise<Loaded> | undefined;

/** Letters between two answers. */
const STEP = 4000;
/** A longer line stays plain. */
const MOST_LINE = 4000;

/** The first lines of a text, with their colours. */
interface Coloured {
  readonly language: string;
  /** Ends with the break behind the last of them. */
  readonly code: string;
  readonly lines: readonly CodeLine[];
  readonly state: GrammarState | undefined;
  /** A language that holds others is read anew once one of these is, and knows no state from before. */
  readonly grammar: Grammar;
}

/** Code that is being written is coloured on from where it ended before. */
let latest: readonly Coloured[] = [];
const MOST_KEPT = 4;

/** All lines of the code. Nothing comes for a language that isn't known. */
export async function* colourLines(
  code: string,
  language: string,
): AsyncGenerator<readonly CodeLine[]> {
  loading ??= load();
  const { core, languages } = await loading;
  const grammar = await languages[language]?.();
  if (!grammar) return;
  await core.loadLanguage(grammar.default);
  let coloured = latest
    .filter((known) => known.language === language && code.startsWith(known.code))
    .reduce((most, known) => (known.code.length > most.code.length ? known : most), {
      language,
      code: "",
      lines: [],
      state: undefined,
      grammar: core.getLanguage(language),
    });
  yield coloured.lines;
  for (;;) {
    coloured = withPresentState(coloured, core);
    const start = coloured.code.length;
    const enough = code.indexOf("\n", start + STEP);
    const end = enough < 0 ? code.lastIndexOf("\n") : enough;
    // The last line may not be whole, and isn't kept.
    if (end < start) break;
    const { lines, state } = colourOn(coloured, core, code.slice(start, end));
    yield lines;
    const before = coloured;
    coloured = {
      language,
      code: code.slice(0, end + 1),
      lines: [...before.lines, ...lines],
      state,
      grammar: before.grammar,
    };
    latest = [coloured, ...latest.filter((known) => known !== before)].slice(0, MOST_KEPT);
  }
  const { lines } = colourOn(coloured, core, code.slice(coloured.code.length));
  yield lines;
}

function withPresentState(coloured: Coloured, core: HighlighterCore): Coloured {
  const { language, code } = coloured;
  const grammar = core.getLanguage(language);
  if (grammar === coloured.grammar) return coloured;
  const anew = { ...coloured, code: "", state: undefined };
  const state = code === "" ? undefined : colourOn(anew, core, code.slice(0, -1)).state;
  return { ...coloured, grammar, state };
}

function colourOn(
  { language, state, code: before }: Coloured,
  core: HighlighterCore,
  code: string,
) {
  const { tokens, grammarState } = core.codeToTokens(code, {
    lang: language,
    themes,
    colorReplacements,
    tokenizeMaxLineLength: MOST_LINE,
    // A line that is given up would have all that follow look like its last word.
    tokenizeTimeLimit: 0,
    ...(state && { grammarState: state }),
  });
  return { lines: tokens.map((line) => joinAlike(line, before.length)), state: grammarState };
}

/** Neighbours that look alike are one piece of the page, and say where in the text it begins. */
function joinAlike(line: readonly ThemedToken[], start: number): CodeLine {
  const joined: CodeLine = [];
  let lookBefore: string | undefined;
  for (const { content, offset, htmlStyle = {} } of line) {
    const look = Object.entries(htmlStyle).join();
    const last = joined.at(-1);
    if (last && (look === lookBefore || content.trim() === "")) last.content += content;
    else {
      joined.push({ content, offset: offset + start, htmlStyle });
      lookBefore = look;
    }
  }
  return joined;
}
