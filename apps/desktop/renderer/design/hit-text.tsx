/*
 * Shows a search hit as a line of text with the matches marked, and with its sender where there is
 * one. The translated sentence is split where the snippet belongs, so that marked elements can
 * stand there.
 */
import type { SearchHit } from "@orvane/protocol/records/inbox";
import { placesOf } from "@orvane/protocol/search-text";
import { Fragment, type ReactNode } from "react";
import { useI18n } from "../i18n/provider.tsx";
import { SaidLine } from "./said-line.tsx";

const LEAD_SHOWN = 24;
const LEAD_KEPT = 12;
/**
 * A character that the sentence and the sender's name must not contain, or the split falls in the
 * wrong place.
 */
const SEPARATOR = "\0";

interface SnippetHighlightProps {
  readonly text: string;
  readonly query: string;
}

/** Emoji and rare characters take two units of a text, and are not cut between them. */
function startOfCharacter(text: string, at: number): number {
  const unit = text.charCodeAt(at);
  return unit >= 0xdc00 && unit <= 0xdfff ? at - 1 : at;
}

/** Marks what was looked for; a late first match is brought to the front. */
function SnippetHighlight({ text, query }: SnippetHighlightProps) {
  const places = placesOf(text, query);
  const first = places[0]?.from ?? 0;
  // A first match at 24 leaves the text whole; one at 30 starts it at 18, behind an ellipsis.
  const start = first > LEAD_SHOWN ? startOfCharacter(text, first - LEAD_KEPT) : 0;
  const pieces: ReactNode[] = start > 0 ? ["…"] : [];
  let done = start;
  // Places must come in order and without overlaps, since the text between them is cut from the
  // end of the last one.
  for (const { from, to } of places) {
    pieces.push(
      <Fragment key={from}>
        {text.slice(done, from)}
        <mark className="rounded-sm bg-warning-soft text-inherit">{text.slice(from, to)}</mark>
      </Fragment>,
    );
    done = to;
  }
  // Without a match this is the whole text.
  return [...pieces, text.slice(done)];
}

interface SearchHitTextProps {
  readonly hit: Pick<SearchHit, "sender_name" | "snippet">;
  readonly query: string;
}

export function SearchHitText({ hit, query }: SearchHitTextProps) {
  const { t } = useI18n();
  const snippet = <SnippetHighlight text={hit.snippet} query={query} />;
  if (!hit.sender_name) return snippet;
  const [before, after] = t("desktop.search.hit", {
    sender: hit.sender_name,
    snippet: SEPARATOR,
  }).split(SEPARATOR);
  return (
    <SaidLine name={before}>
      {snippet}
      {after}
    </SaidLine>
  );
}
