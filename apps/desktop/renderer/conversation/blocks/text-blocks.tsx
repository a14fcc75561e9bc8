/*
 * Draws the blocks of a message that consist of text, from headings and quotes to code, changes
 * and cited sources. Headings and list items get their few marks from renderInlineMarkdown, while
 * an agent's code and the detail of its reasoning go through the full MessageProse. The rest is
 * put in as plain text, so marks in a quote or a changed line show as typed. Text that may be in
 * any language carries dir="auto", which lets the browser choose the side from the first letters.
 */
import { unsaidAddress } from "@orvane/protocol/unsaid-address";
import { Brain, Check, Copy, ExternalLink, FileDiff, Quote, ScrollText } from "lucide-react";
import type { ReactNode } from "react";
import { mergeClassNames } from "../../design/class-names.ts";
import { useCopied } from "../../design/copied.ts";
import { FoldArrow, useFold } from "../../design/fold.tsx";
import { useI18n } from "../../i18n/provider.tsx";
import { Unsaid } from "../../prose/links.tsx";
import { rewriteMapSearchLink } from "../../prose/map-links.ts";
import { fencedCode } from "../../prose/marked-code.ts";
import { MessageProse } from "../../prose/message-prose.tsx";
import { type BlockOf, frame, smallCaps } from "./data-blocks.tsx";
import { renderInlineMarkdown } from "./inline-markdown.tsx";

export function HeadingBlockView({ block }: { readonly block: BlockOf<"heading"> }) {
  const text = renderInlineMarkdown(block.text);
  // A heading without a level counts as level 2, the same default that the copied markdown uses.
  // It becomes an h3, and a level 3 becomes an h4 in small capitals.
  const isMain = (block.level ?? 2) === 2;
  const Heading = isMain ? "h3" : "h4";
  return (
    <Heading dir="auto" className={isMain ? "font-semibold text-lg" : smallCaps}>
      {text}
    </Heading>
  );
}

export function QuoteBlockView({ block }: { readonly block: BlockOf<"quote"> }) {
  // Border and padding sit at the start edge, not at the left, so in Hebrew the line moves to the
  // right with the text. The quote keeps its line breaks, but runs of spaces collapse.
  return (
    <figure dir="auto" className="flex gap-2.5 border-input border-s-2 ps-3">
      <Quote className="mt-1 size-4 shrink-0 text-faint-foreground" />
      <div className="min-w-0 break-words">
        <blockquote className="whitespace-pre-line italic">"{block.text}"</blockquote>
        {block.attribution && (
          <figcaption className="mt-1 text-muted-foreground text-ui">
            — {block.attribution}
          </figcaption>
        )}
      </div>
    </figure>
  );
}

export function ListBlockView({ block }: { readonly block: BlockOf<"list"> }) {
  const List = block.ordered ? "ol" : "ul";
  // The direction is set on the list and not on each item, so that all markers stand on one side.
  // The first item with letters decides for the others.
  return (
    <List
      dir="auto"
      className={mergeClassNames(
        "flex flex-col gap-1 ps-5",
        block.ordered ? "list-decimal" : "list-disc",
      )}
    >
      {block.items.map((item, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: items have no name of their own
        <li key={index}>{renderInlineMarkdown(item)}</li>
      ))}
    </List>
  );
}

interface CodeBlockProps {
  readonly block: BlockOf<"code">;
  readonly variant: "agent" | "human";
}

export function CodeBlockView({ block, variant }: CodeBlockProps) {
  const { t } = useI18n();
  const { copied, copy } = useCopied();
  const { code, language, caption } = block;
  // An agent's code is turned back into fenced markdown, so that it looks like the code within its
  // prose. The caption has to be drawn here, because the fence holds just the code and its
  // language.
  if (variant === "agent") {
    return (
      <div>
        {caption && <div className="mb-1 text-muted-foreground text-xs">{caption}</div>}
        <MessageProse content={fencedCode(code, language)} variant="agent" />
      </div>
    );
  }
  // The header joins what there is: "ts" with the caption "main" gives "TS · main", and with
  // either one missing no dot is left over. The button copies the bare code, without fence or
  // caption.
  return (
    <div className={frame}>
      <div className="flex items-center justify-between border-b px-3 py-1.5">
        <span className="text-muted-foreground text-xs">
          {[language?.toUpperCase(), caption].filter(Boolean).join(" · ")}
        </span>
        <button
          type="button"
          onClick={() => void copy(code)}
          className="flex items-center gap-1 text-muted-foreground text-xs hover:text-foreground"
        >
          {copied ? <Check className="size-3.5" /> : <Copy className="size-3.5" />}
          {t(copied ? "settings.threads.code_copied" : "settings.threads.code_copy")}
        </button>
      </div>
      <pre className="overflow-x-auto p-3 font-mono text-xs">{code}</pre>
    </div>
  );
}

/**
 * The keys are the kinds that DiffBlockView counts. Any other kind is an unchanged line: the
 * lookup gives undefined, and the line gets a blank in place of a sign and no colour.
 */
const diffMarks: Readonly<Record<string, { readonly sign: string; readonly look: string }>> = {
  add: { sign: "+", look: "bg-primary-soft" },
  remove: { sign: "−", look: "bg-destructive-soft" },
};

export function DiffBlockView({ block }: { readonly block: BlockOf<"diff"> }) {
  // Two added lines, one removed and five others give "+2 −1" in the header.
  const count = (kind: string) => block.lines.filter((line) => line.kind === kind).length;
  // The signs can't be selected, so lines copied by hand come out as plain code. Rows are as wide
  // as their text and the box around them scrolls, which keeps long lines whole.
  return (
    <div className={frame}>
      <div className="flex items-center gap-2 border-b px-3 py-1.5 text-muted-foreground text-xs">
        <FileDiff className="size-3.5" />
        <span className="truncate">
          {[block.language.toUpperCase(), block.caption].filter(Boolean).join(" · ")}
        </span>
        <span className="ml-auto font-mono">
          +{count("add")} −{count("remove")}
        </span>
      </div>
      <div className="overflow-x-auto py-1 font-mono text-xs leading-5">
        {block.lines.map(({ kind, text }, index) => (
          <div
            // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
            key={index}
            className={mergeClassNames("flex min-w-max whitespace-pre px-3", diffMarks[kind]?.look)}
          >
            <span className="w-4 shrink-0 select-none text-muted-foreground">
              {diffMarks[kind]?.sign ?? " "}
            </span>
            {text}
          </div>
        ))}
      </div>
    </div>
  );
}

export function ReasoningBlockView({ block }: { readonly block: BlockOf<"reasoning"> }) {
  const { t } = useI18n();
  // The detail is drawn only while the fold is open, so a long one costs nothing until somebody
  // asks for it. Closed, the summary is cut to one line.
  const { open, id, button } = useFold();
  return (
    <div className={frame}>
      <button
        {...button}
        className="flex w-full items-center gap-2 px-3 py-2 text-left text-muted-foreground hover:bg-muted/60"
      >
        <Brain className="size-4 shrink-0" />
        <span className={smallCaps}>{t("settings.threads.reasoning_label")}</span>
        <span dir="auto" className="min-w-0 grow truncate text-ui">
          · {block.summary}
        </span>
        <FoldArrow open={open} />
      </button>
      {open && (
        <div id={id} className="border-t px-3 py-2.5">
          <MessageProse content={block.detail} variant="agent" />
        </div>
      )}
    </div>
  );
}

/** Pages without a secured address are never opened. Theirs can be read and copied. */
const isOpened = (url: string) => /^https:/i.test(url);

function Source({ url, children }: { readonly url: string; readonly children: ReactNode }) {
  // Shared by both forms, so that sources with and without a link line up. The look under the
  // pointer is added to the link alone, as the other can't be pressed.
  const look = "flex gap-2 px-3 py-2";
  // A plain element and not a dead link: the address inside can then be selected. This goes for
  // "http:" as for any other scheme.
  if (!isOpened(url)) return <div className={look}>{children}</div>;
  // The page opens apart from the app, and gets neither a handle on this window nor the address it
  // was opened from. The href may be a rewritten map search, while the address spelled out beside
  // the title is worked out from the url as cited.
  return (
    <a
      href={rewriteMapSearchLink(url)}
      target="_blank"
      rel="noopener noreferrer"
      className={`${look} hover:bg-muted/60`}
    >
      {children}
    </a>
  );
}

/**
 * Source and the rows below ask isOpened about the same url and have to agree. A source that opens
 * gets the arrow, and Unsaid for an address that its title doesn't tell; one that doesn't open
 * shows its whole url as text. The numbers count from 1 in the order of the block, so a page cited
 * twice has two numbers.
 */
export function CitationBlockView({ block }: { readonly block: BlockOf<"citation"> }) {
  const { t } = useI18n();
  return (
    <div className={frame}>
      <div className={mergeClassNames(smallCaps, "flex items-center gap-2 border-b px-3 py-2")}>
        <ScrollText className="size-3.5" /> {t("settings.threads.sources_label")} ·{" "}
        {block.sources.length}
      </div>
      {block.sources.map(({ url, title, snippet, kind }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one page may be cited twice
        <Source key={index} url={url}>
          <span className="font-mono text-muted-foreground text-xs">[{index + 1}]</span>
          <span dir="auto" className="min-w-0 grow">
            <span className="flex items-center gap-1 font-medium">
              <span className="truncate">{title}</span>{" "}
              {isOpened(url) && <Unsaid address={unsaidAddress(title, url)} />}
              {isOpened(url) && <ExternalLink className="size-3 shrink-0 text-muted-foreground" />}
            </span>
            {!isOpened(url) && <span className="select-text break-all text-xs">{url}</span>}
            {snippet && (
              <span className="line-clamp-2 text-muted-foreground text-ui">{snippet}</span>
            )}
            {kind && <span className={smallCaps}>{kind}</span>}
          </span>
        </Source>
      ))}
    </div>
  );
}
