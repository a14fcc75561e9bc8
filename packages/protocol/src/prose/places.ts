// Where a text holds code, tags and addresses, for whoever needs all else of it as it was written.
// The parser tells that ahead of any tree.

import { parse, postprocess, preprocess } from "micromark";
import type { Token } from "micromark-util-types";
import { grammarOf } from "./grammar.ts";
import { Meaning } from "./meaning.ts";
import { passagesOf } from "./passages.ts";

interface Place {
  readonly kind: "code" | "code among words" | "tag" | "address";
  readonly start: number;
  readonly end: number;
}

const addresses = /^(?:resourceDestinationString|literalAutolink|autolinkProtocol)$/;

function kindOf({ type, _stretch: stretch }: Token): Place["kind"] | undefined {
  if (type === "codeFenced" || stretch?.kind === "code") return "code";
  if (type === "codeText") return "code among words";
  return stretch?.kind === "address" || addresses.test(type) ? "address" : undefined;
}

/** One behind the other. Where none of the signs stands that are looked for, nothing is read. */
export function* placesIn(text: string, signs: RegExp, isByPerson = true): Generator<Place> {
  if (!signs.test(text)) return;
  for (const { kind, start, text: passage, head = "" } of passagesOf(text)) {
    if (kind === "code") yield { kind, start, end: start + passage.length };
    if (kind !== "markdown" || !signs.test(passage)) continue;
    const written = head + passage;
    const by = start - head.length;
    const meaning = new Meaning(written, { isByPerson, hasNoTags: isByPerson });
    const document = parse({ extensions: grammarOf(meaning) }).document();
    for (const [step, token] of postprocess(
      document.write(preprocess()(written, undefined, true)),
    )) {
      const from = token.start.offset;
      const to = token.end.offset;
      if (step === "exit" || from < head.length) continue;
      const found = kindOf(token);
      if (found) yield { kind: found, start: by + from, end: by + to };
      if (!/^html(?:Flow|Text)$/.test(token.type)) continue;
      for (let at = from; at >= 0 && at < to; at = written.indexOf("<", at)) {
        const end = meaning.tagEnd(at);
        if (end) yield { kind: "tag", start: by + at, end: by + end };
        at = end ?? at + 1;
      }
    }
  }
}
