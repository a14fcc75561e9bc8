// Notes to a text: a small number where it speaks of one, the notes below it, and a way
// there and back.

import type { NoteNumbers } from "@orvane/protocol/prose/prose-text";
import { createContext, type MouseEvent, type ReactNode, useContext } from "react";

export const NoteContext = createContext<NoteNumbers>(new Map());

const body = ".message-prose";

/** What it looks for may stand in a part of the text that nobody has come near yet. */
function goTo(from: Element, selector: string, passageStart?: number): void {
  const text = from.closest(body);
  const target = text?.querySelector<HTMLElement>(selector);
  if (target) {
    target.scrollIntoView({ block: "center" });
    target.focus({ preventScroll: true });
    return;
  }
  if (passageStart === undefined) return;
  const passages = [...(text?.querySelectorAll<HTMLElement>("[data-passage]") ?? [])];
  passages
    .findLast(({ dataset }) => Number(dataset.passage) <= passageStart)
    ?.scrollIntoView({ block: "center" });
}

const named = (attribute: string, name: string) => `[${attribute}="${CSS.escape(name)}"]`;

interface NoteMarkProps {
  readonly "data-note"?: string;
  readonly children?: ReactNode;
}

export function NoteMark({ "data-note": name = "", children }: NoteMarkProps) {
  const number = useContext(NoteContext).get(name);
  if (number === undefined) return children;
  return (
    <sup>
      <button
        type="button"
        role="doc-noteref"
        data-note-mark={name}
        className="px-0.5 text-link leading-none hover:underline"
        onClick={({ currentTarget }) => goTo(currentTarget, named("data-note", name))}
      >
        {number}
      </button>
    </sup>
  );
}

interface NoteProps {
  readonly name: string;
  /** Only where it doesn't follow the one before: browsers count long for each that is told. */
  readonly number: number | undefined;
  /** Where in the text the passage begins that speaks of it first. */
  readonly spokenOfAt: number;
  readonly children: ReactNode;
}

export function Note({ name, number, spokenOfAt, children }: NoteProps) {
  const goBack = ({ currentTarget }: MouseEvent<HTMLButtonElement>) =>
    goTo(currentTarget, named("data-note-mark", name), spokenOfAt);
  return (
    <li data-note={name} tabIndex={-1} value={number} className="outline-none">
      {children}
      <button type="button" role="doc-backlink" className="px-1 text-link" onClick={goBack}>
        {"\u21a9\ufe0e"}
      </button>
    </li>
  );
}
