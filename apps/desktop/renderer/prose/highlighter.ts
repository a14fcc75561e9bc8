// Colours for code. The highlighter and each language load when they are first
// needed; until then code shows plain. It works on the platform's own regular
// expressions, since the page policy allows no WebAssembly.

import type { GrammarState, HighlighterCore, ThemedToken } from "shiki/core";
import type { CodeHighlighterPlugin, HighlightOptions, HighlightResult } from "streamdown";

type Deliver = (result: HighlightResult) => void;
type Language = HighlightOptions["language"];

const themes = ["github-light", "github-dark"] as const;

interface Loaded {
  readonly core: HighlighterCore;
  readonly languages: Readonly<Record<string, LanguageImport>>;
}
type LanguageImport = () => Promise<{ default: Parameters<HighlighterCore["loadLanguage"]>[0] }>;

let loaded: Loaded | undefined;
let loading: Promise<Loaded> | undefined;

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
  const languages = Object.assign(Object.create(null), bundledLanguages);
  loaded = { core, languages };
  return loaded;
}

export const codeHighlighter: CodeHighlighterPlugin = {
  name: "shiki",
  type: "code-highlighter",
  getThemes: () => [...themes],
  getSupportedLanguages: () => Object.keys(loaded?.languages ?? {}) as Language[],
  supportsLanguage: (language) => loaded === undefined || language in loaded.languages,
  highlight(request, deliver) {
    if (loaded) return highlight(loaded, request, deliver);
    loading ??= load();
    loading.then(
      (ready) => {
        const result = highlight(ready, request, deliver);
        if (result) deliver?.(result);
      },
      () => {
        // The chunk is missing: code stays plain, which is how it already shows.
      },
    );
    return null;
  },
};

export type CodeLine = HighlightResult["tokens"][number];

/** Letters that are coloured at once; the page is free in between. */
const STEP = 4000;
/** A longer line stays plain. */
const MOST_LINE = 4000;

/**
 * Colours a whole file, some lines at a time. Tokens say where they begin in the file.
 * Nothing comes for a language that isn't known.
 */
export async function* highlightLines(
  code: string,
  language: string,
): AsyncGenerator<readonly CodeLine[]> {
  loading ??= load();
  const { core, languages } = await loading;
  const grammar = await languages[language]?.();
  if (!grammar) return;
  await core.loadLanguage(grammar.default);
  let grammarState: GrammarState | undefined;
  for (let at = 0; at < code.length; ) {
    const lineEnd = code.indexOf("\n", Math.min(code.length, at + STEP));
    const end = lineEnd < 0 ? code.length : lineEnd;
    const result = core.codeToTokens(code.slice(at, end), {
      lang: language,
      themes: { light: themes[0], dark: themes[1] },
      tokenizeMaxLineLength: MOST_LINE,
      ...(grammarState && { grammarState }),
    });
    grammarState = result.grammarState;
    const start = at;
    yield result.tokens.map((line) =>
      line.map((token) => ({ ...token, offset: token.offset + start })),
    ) as readonly CodeLine[];
    at = end + 1;
    await new Promise((resolve) => setTimeout(resolve));
  }
}

function highlight({ core, languages }: Loaded, request: HighlightOptions, deliver?: Deliver) {
  const { language } = request;
  if (core.getLoadedLanguages().includes(language)) return tokens(core, request);
  const fetchLanguage = languages[language];
  if (!fetchLanguage) return plain(request.code);
  fetchLanguage()
    .then((grammar) => core.loadLanguage(grammar.default))
    .then(
      () => deliver?.(tokens(core, request)),
      () => deliver?.(plain(request.code)),
    );
  return null;
}

function tokens(core: HighlighterCore, { code, language }: HighlightOptions): HighlightResult {
  return core.codeToTokens(code, {
    lang: language,
    themes: { light: themes[0], dark: themes[1] },
  }) as HighlightResult;
}

function plain(code: string): HighlightResult {
  const line = (content: string): ThemedToken[] => [{ content, offset: 0 }];
  return { tokens: code.split("\n").map(line) } as HighlightResult;
}
