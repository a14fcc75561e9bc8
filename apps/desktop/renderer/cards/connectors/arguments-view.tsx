// What a tool would be called with, for a person who has to allow it.

import type { AttachmentOpenRequest } from "@orvane/protocol/records/attachments";
import { Eye, File } from "lucide-react";
import { useState } from "react";
import { openWebPage } from "../../data/web-page.ts";
import { mergeClassNames } from "../../design/class-names.ts";
import { useNamespacedT } from "../../i18n/provider.tsx";
import { RestButton } from "../actions/disclosure.tsx";
import { showControls } from "../visible-controls.ts";
import {
  type ArgumentBlock,
  type ArgumentProjection,
  type ArgumentValue,
  LONG_TEXT_ROLES,
} from "./arguments.ts";
import type { FileLink } from "./file-links.ts";
import type { BodyLink } from "./html-body.ts";
import { LongText } from "./long-text.tsx";

export type OpenFile = (file: AttachmentOpenRequest) => void;

const useApprovalText = () => useNamespacedT("settings.connectors.approval");

interface ToolArgumentsViewProps {
  readonly projection: ArgumentProjection;
  readonly label: (key: string) => string;
  /**
   * Shuts the chips of files that aren't internal; rows and blocks stay readable.
   */
  readonly cardExpired: boolean;
  readonly onOpenFile?: OpenFile | undefined;
}

/**
 * Short values become rows of a definition list, long ones blocks in a shaded box below it.
 * Nothing is read from the raw arguments here: order, names and years come ready in the
 * projection, and label only turns a key into words.
 */
export function ToolArgumentsView({
  projection: { rows, blocks, attachments },
  label,
  cardExpired,
  onOpenFile,
}: ToolArgumentsViewProps) {
  // Made once and placed in one of two spots: within the box, under the last block, or by
  // themselves if there are no blocks.
  const chips = attachments.length > 0 && (
    <AttachmentChips files={attachments} cardExpired={cardExpired} onOpenFile={onOpenFile} />
  );
  // A lone block goes without a caption if its key is one of the long text roles. With two or more
  // blocks each gets one, or they couldn't be told apart.
  const needsCaption = ({ canonicalKey }: ArgumentBlock) =>
    blocks.length > 1 || !LONG_TEXT_ROLES.includes(canonicalKey ?? "");
  return (
    <>
      {rows.length > 0 && (
        <dl className="grid grid-cols-[fit-content(55%)_minmax(0,1fr)] gap-x-4 gap-y-1">
          {rows.map(({ name, canonicalKey, value, isIdentity, year }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two rows may have one name
            <div key={index} className="contents">
              <dt className="break-words text-muted-foreground">{label(canonicalKey ?? name)}</dt>
              <dd
                className={mergeClassNames(
                  "min-w-0",
                  isIdentity && "text-mention",
                  ["subject", "title"].includes(canonicalKey ?? "") && "font-medium",
                )}
              >
                <Value value={value} />
                {year && <p className="text-warning">{year}</p>}
              </dd>
            </div>
          ))}
        </dl>
      )}
      {blocks.length > 0 ? (
        <div className="flex flex-col gap-3 rounded-lg bg-muted/60 p-3">
          {blocks.map((block, index) => (
            <ArgumentBodyBlock
              // biome-ignore lint/suspicious/noArrayIndexKey: two blocks may have one name
              key={index}
              block={block}
              caption={needsCaption(block) ? label(block.name) : undefined}
            />
          ))}
          {chips}
        </div>
      ) : (
        chips
      )}
    </>
  );
}

/**
 * The switch returns for each kind and has no default, so the type checker can point here when a
 * kind is added. Data is shown as its JSON, through the same LongText as plain text.
 */
function Value({ value }: { readonly value: ArgumentValue }) {
  const text = useApprovalText();
  switch (value.kind) {
    case "flag":
      return text(value.on ? "yes" : "no");
    case "text":
      return <LongText text={value.text} />;
    case "data":
      return <LongText text={value.json} />;
    case "empty":
      return null;
  }
}

interface BodyBlockProps {
  readonly block: ArgumentBlock;
  readonly caption?: string | undefined;
}

/**
 * Only the text folds. The links stand outside the folding, so they are listed while the body is
 * still collapsed, and also for a block that has no text at all.
 */
function ArgumentBodyBlock({ block, caption }: BodyBlockProps) {
  const text = useApprovalText();
  const [expanded, setExpanded] = useState(false);
  // collapsedText is what shows until the reader expands; isCut is set only while a collapsible
  // text is folded.
  const { collapsible, collapsedText, links } = block;
  return (
    <div className="flex min-w-0 flex-col items-start gap-1">
      {caption && <p className="text-muted-foreground text-xs">{caption}</p>}
      {block.text && (
        <LongText text={expanded ? block.text : collapsedText} isCut={collapsible && !expanded} />
      )}
      {block.text && collapsible && (
        <RestButton expanded={expanded} onChange={setExpanded}>
          {text(expanded ? "collapse_body" : "expand_body")}
        </RestButton>
      )}
      {links.length > 0 && <BodyLinksList links={links} />}
    </div>
  );
}

/**
 * With 7 links, 5 show at first and the button offers the other 2.
 */
const BODY_LINKS_VISIBLE = 5;

/**
 * The title counts all links, also those still folded away, so the reader knows the full number
 * before expanding. An item's key is its kind and address together, which needs a list without
 * repeats of that pair; the same address may still occur once as a link and once as an image.
 */
function BodyLinksList({ links }: { readonly links: readonly BodyLink[] }) {
  const text = useApprovalText();
  const [expanded, setExpanded] = useState(false);
  // Zero or negative for a list of up to 5, and then there is no button.
  const hidden = links.length - BODY_LINKS_VISIBLE;
  return (
    <div className="mt-1 w-full rounded-lg bg-warning-soft px-3 py-2 text-xs">
      <p className="font-medium text-warning">
        {text("body_links_title", { count: links.length })}
      </p>
      <ul className="mt-1 flex flex-col gap-1">
        {links.slice(0, expanded ? undefined : BODY_LINKS_VISIBLE).map((link) => (
          <li key={`${link.kind} ${link.url}`}>
            <span className="text-muted-foreground">{text(`body_link_kind_${link.kind}`)}</span>{" "}
            {link.text && `“${showControls(link.text)}” → `}
            <span className="break-all font-mono">{showControls(link.url)}</span>
          </li>
        ))}
      </ul>
      {hidden > 0 && (
        <RestButton expanded={expanded} onChange={setExpanded}>
          {expanded ? text("body_links_less") : text("body_links_more", { count: hidden })}
        </RestButton>
      )}
    </div>
  );
}

interface AttachmentChipsProps {
  readonly files: readonly FileLink[];
  readonly cardExpired: boolean;
  readonly onOpenFile?: OpenFile | undefined;
}

/**
 * Matches an address with 36 lower-case hex digits or hyphens and at most a name parameter. One
 * more parameter, as in "?name=a&x=1", breaks the match, and saysMore then has the whole address
 * written under the chip.
 */
const ownFile = /^\/api\/app\/files\/[\da-f-]{36}(?:\?name=[^&]*)?$/;

/** The chip has the name and the host. */
const saysMore = ({ host, name, originalUrl }: FileLink) =>
  originalUrl !== `https://${host}/${name}` && !ownFile.test(originalUrl);

/**
 * Each chip is a button that opens the preview. The full address is always in its tooltip, and is
 * written out below only if name and host leave something of it unsaid. Names and addresses pass
 * through showControls or LongText before they are drawn.
 */
function AttachmentChips({ files, cardExpired, onOpenFile }: AttachmentChipsProps) {
  const text = useApprovalText();
  // What opens is previewUrl, not the originalUrl that is displayed. An internal file goes to
  // onOpenFile; without that handler it opens as a web page, like a file from elsewhere.
  const open = ({ isInternal, previewUrl: url, name }: FileLink) => {
    if (isInternal && onOpenFile) onOpenFile({ url, name });
    else openWebPage(url);
  };
  return (
    <div className="flex flex-col gap-1.5">
      {files.map((file) => {
        // An internal file outlives its card and closes only when it has itself expired. A file
        // from elsewhere closes with whichever comes first.
        const isGone = file.expired || (cardExpired && !file.isInternal);
        return (
          <div key={file.originalUrl} className="flex flex-col gap-1">
            <button
              type="button"
              title={showControls(file.originalUrl)}
              disabled={isGone}
              onClick={() => open(file)}
              className="flex min-h-9 w-full items-center gap-2 rounded-lg border bg-card px-2.5 text-left enabled:hover:bg-muted disabled:opacity-60"
            >
              <File className="size-4 shrink-0 text-muted-foreground" />
              <span className="min-w-0 grow py-1.5">
                <span className="flex items-center gap-2">
                  <span className="truncate">{showControls(file.name)}</span>
                  {!isGone && file.ext && (
                    <span className="shrink-0 rounded bg-muted px-1 text-muted-foreground text-xs">
                      {file.ext.toUpperCase()}
                    </span>
                  )}
                </span>
                {/* Whose a host is stands at the end of its name. */}
                {file.host && (
                  <span className="block text-warning text-xs">
                    {text("attachment_from_host", { host: file.host })}
                  </span>
                )}
              </span>
              <span className="flex shrink-0 items-center gap-1 text-muted-foreground text-xs">
                {!isGone && <Eye className="size-3.5" />}
                {text(isGone ? "attachment_expired" : "preview_attachment")}
              </span>
            </button>
            {/* Whoever gives out a file learns all that stands in its address. */}
            {saysMore(file) && (
              <div className="font-mono text-muted-foreground text-xs">
                <LongText text={file.originalUrl} />
              </div>
            )}
          </div>
        );
      })}
    </div>
  );
}
