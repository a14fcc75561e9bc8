// Headings, list items and steps know four marks, and none inside another.

import { unsaidAddress } from "@orvane/protocol/unsaid-address";
import type { ReactNode } from "react";
import { OutsideLink } from "../../prose/links.tsx";
import { rewriteMapSearchLink } from "../../prose/map-links.ts";

const tokens = /\*\*([^*\n]+)\*\*|`([^`\n]+)`|\[([^\]\n]+)\]\(([^)\n]+)\)|(@[a-z][a-z\d_-]*)/g;
/** Each open bracket is looked at up to the end. No heading or step is as long as that. */
const MOST_READ = 5000;

export function renderInlineMarkdown(text: string): ReactNode[] {
  const pieces: ReactNode[] = [];
  let done = 0;
  for (const match of text.slice(0, MOST_READ).matchAll(tokens)) {
    const [whole, bold, code, label, target = "", handle] = match;
    pieces.push(text.slice(done, match.index));
    done = match.index + whole.length;
    const key = match.index;
    if (bold) pieces.push(<strong key={key}>{bold}</strong>);
    else if (code)
      pieces.push(
        <code key={key} className="rounded bg-muted px-1 font-mono text-[0.9em]">
          {code}
        </code>,
      );
    else if (label)
      pieces.push(
        /^https?:/i.test(target) ? (
          <OutsideLink
            key={key}
            address={rewriteMapSearchLink(target)}
            unsaid={unsaidAddress(label, target)}
          >
            {label}
          </OutsideLink>
        ) : (
          label
        ),
      );
    else
      pieces.push(
        <span key={key} className="rounded bg-primary-soft px-1 font-mono text-[0.9em] text-link">
          {handle}
        </span>,
      );
  }
  pieces.push(text.slice(done));
  return pieces.filter((piece) => piece !== "");
}
