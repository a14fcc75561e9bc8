// Links in a message. What the workbench can show itself becomes a chip that
// opens inside it; everything else is an ordinary link for the system's browser.

import type { ResolvedLink } from "@orvane/protocol/app-links";
import { unescaped } from "@orvane/protocol/unescaped";
import { File, MessagesSquare, Settings, Store } from "lucide-react";
import {
  type ComponentProps,
  isValidElement,
  type MouseEvent,
  type ReactNode,
  useContext,
} from "react";
import { resolveLink } from "../data/web-origin.ts";
import { useAgentsById, useWorkspaceMembers } from "../data/workspace.ts";
import { EntityAvatar } from "../design/avatar/avatar.tsx";
import { mergeClassNames } from "../design/class-names.ts";
import { AppLink } from "./app-link.tsx";
import { findHeading, LEAVES_BY_LINK } from "./headings.ts";
import { rewriteMapSearchLink } from "./map-links.ts";
import { type LinkNavigation, MessageProseContext } from "./prose-context.ts";
import "./links.css";

const WORD_JOINER = "\u2060";

export function MarkdownLink({
  href,
  children,
  "data-address": unsaid,
}: ComponentProps<"a"> & { readonly "data-address"?: string }) {
  const { currentWorkspaceId, onNavigateLink } = useContext(MessageProseContext);
  return (
    <MessageLink
      href={href ?? ""}
      unsaid={unsaid}
      currentWorkspaceId={currentWorkspaceId}
      onNavigateLink={onNavigateLink}
    >
      {children}
    </MessageLink>
  );
}

interface MessageLinkProps {
  readonly href: string;
  readonly unsaid?: string | undefined;
  readonly children?: ReactNode;
  readonly currentWorkspaceId?: string | undefined;
  readonly onNavigateLink?: ((navigation: LinkNavigation) => void) | undefined;
}

function MessageLink({
  href,
  unsaid,
  children,
  currentWorkspaceId,
  onNavigateLink,
}: MessageLinkProps) {
  if (/^#./.test(href)) return <HeadingLink name={href.slice(1)}>{children}</HeadingLink>;
  const target = resolveLink(href, currentWorkspaceId);
  if (target.kind === "unsupported") return <OutsideLink address={href}>{children}</OutsideLink>;
  if (target.kind === "external_browser") {
    return (
      <OutsideLink address={rewriteMapSearchLink(target.url)} unsaid={unsaid}>
        {children ?? href}
      </OutsideLink>
    );
  }

  const label = wordsOf(children).trim() || href;
  return (
    <AppLink
      href={href}
      target={target}
      onNavigateLink={onNavigateLink}
      className="inline-flex max-w-60 items-baseline gap-1 rounded-md bg-muted px-1.5 *:first:self-center font-medium text-foreground text-sm no-underline hover:bg-accent"
    >
      <TargetMark target={target} label={label} />
      <span className="truncate">{children ?? label}</span>
    </AppLink>
  );
}

interface HeadingLinkProps {
  readonly name: string;
  readonly children?: ReactNode;
}

/** Leads to a heading of the same text. */
function HeadingLink({ name, children }: HeadingLinkProps) {
  const follow = (event: MouseEvent<HTMLElement>) => {
    event.preventDefault();
    const { currentTarget: link } = event;
    void findHeading(link, name).then((heading) => {
      if (!heading) return;
      link.dispatchEvent(new Event(LEAVES_BY_LINK, { bubbles: true }));
      heading.scrollIntoView({ block: "start" });
    });
  };
  return (
    <a
      href={`#${name}`}
      onClick={follow}
      onAuxClick={(event) => event.preventDefault()}
      className="text-link underline decoration-link/40 underline-offset-2 hover:decoration-link"
    >
      {children ?? name}
    </a>
  );
}

interface OutsideLinkProps {
  readonly address: string;
  /** Where the link leads, if its words say otherwise. Nobody copies it with them. */
  readonly unsaid?: string | undefined;
  readonly children?: ReactNode;
}

/**
 * Only addresses that a browser or mail program opens safely become links. Pages without a
 * secured address are never opened: such a link looks like text, tells its address, and can
 * be copied.
 */
export function OutsideLink({ address: written, unsaid, children }: OutsideLinkProps) {
  // Words without a scheme leave it to us.
  const words = wordsOf(children);
  const hasNoScheme = /^www\./i.test(words);
  const address = hasNoScheme ? written.replace(/^http:/i, "https:") : written;
  if (!/^(https?|mailto):/i.test(address)) {
    const file = fileIn(address);
    return (
      <span className="break-words">
        {children ?? address}
        {file && !words.includes(nameOf(file)) && <Unsaid address={file} />}
      </span>
    );
  }
  const isOpened = !/^http:/i.test(address);
  const told = isOpened || readAddress(words) === readAddress(address) ? unsaid : address;
  return (
    <a
      href={address}
      target="_blank"
      rel="noopener noreferrer"
      tabIndex={isOpened ? undefined : -1}
      className={mergeClassNames(
        "[overflow-wrap:anywhere]",
        isOpened
          ? "text-link underline decoration-link/40 underline-offset-2 hover:decoration-link"
          : "cursor-text text-inherit no-underline",
      )}
    >
      {children ?? address}
      <Unsaid address={told} />
      {isOpened && (
        // A picture in the line could stand alone in the next one, so this is only laid over it.
        <span aria-hidden className="relative select-none pe-3.5">
          {WORD_JOINER}
          <span
            data-solid=""
            className="leaves-application absolute end-0 bottom-[0.28em] size-3 bg-current opacity-60"
          />
        </span>
      )}
    </a>
  );
}

/** Where a link leads, behind words that don't say it. */
export function Unsaid({ address }: { readonly address: string | undefined }) {
  if (!address) return null;
  return <span data-address={address} className="before:content-['_('attr(data-address)')']" />;
}

/** Agents name the files that they work on by links, which lead nowhere for their readers. */
function fileIn(address: string): string | undefined {
  const [path = ""] = address.split(/[?#]/, 1);
  return path === "" || /^[a-z][\w+.-]+:/i.test(path) ? undefined : unescaped(path);
}

const nameOf = (path: string) => path.split(/[\\/]/).findLast(Boolean) ?? path;

/** Links have signs escaped that their words may hold as they are. */
const readAddress = (text: string) =>
  URL.parse(text)?.href.replace(/%[2-7][\da-f]/gi, decodeURIComponent);

function TargetMark({ target, label }: { readonly target: ResolvedLink; readonly label: string }) {
  const icon = "size-4 shrink-0 text-muted-foreground";
  switch (target.kind) {
    case "member_agent":
      return <AgentMark id={target.agentId} />;
    case "member_person":
      return <PersonMark id={target.userId} label={label} />;
    case "conversation":
      return /^(group|thread):/.test(target.convStreamId) ? (
        <MessagesSquare aria-hidden className={icon} />
      ) : (
        <AgentMark />
      );
    case "file_attachment":
      return <File aria-hidden className={icon} />;
    case "marketplace":
      return <Store aria-hidden className="size-4 shrink-0 text-brand" />;
    default:
      return <Settings aria-hidden className={icon} />;
  }
}

/** A face that came of the link's words could be that of somebody else. */
function AgentMark({ id }: { readonly id?: string }) {
  const agent = useAgentsById().get(id ?? "");
  return <EntityAvatar kind="agent" name={agent?.name ?? ""} avatar={agent?.avatar} size={16} />;
}

interface PersonMarkProps {
  readonly id: string;
  readonly label: string;
}

function PersonMark({ id, label }: PersonMarkProps) {
  const person = useWorkspaceMembers().find(({ user_id }) => user_id === id);
  return <EntityAvatar kind="person" name={person?.name ?? label} src={person?.image} size={16} />;
}

function wordsOf(node: ReactNode): string {
  if (typeof node === "string" || typeof node === "number") return String(node);
  if (Array.isArray(node)) return node.map(wordsOf).join("");
  return isValidElement<{ children?: ReactNode }>(node) ? wordsOf(node.props.children) : "";
}
