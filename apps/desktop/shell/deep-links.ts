// Links that the system hands to the application: the browser coming back from a
// sign-in, and places inside the application. Those that arrive before somebody
// listens wait in their order. Links hold sign-in codes: they are never logged.

import { type ResolvedLink, resolveAppLink, serviceLinks } from "@orvane/protocol/app-links";
import type { NavigateToPayload } from "@orvane/protocol/core-protocol";
import { invitationLink, readInvitation } from "@orvane/protocol/invitation";
import type { App } from "../platform/host.ts";

export type AppLinkTarget = Exclude<ResolvedLink, { readonly kind: "unsupported" }>;

export type DeepLink =
  | {
      readonly kind: "oauth_callback";
      readonly rawUrl: string;
      readonly code: string;
      readonly state: string;
    }
  /** The invitation of a service, which is followed once the person agrees. */
  | { readonly kind: "invitation"; readonly link: string }
  | { readonly kind: "app_link"; readonly target: AppLinkTarget };

export class DeepLinkRouter {
  readonly #pending: DeepLink[] = [];
  #listener: ((link: DeepLink) => void) | undefined;

  readonly scheme: string;

  constructor(scheme: string) {
    this.scheme = scheme;
  }

  register(app: Pick<App, "registerLinkScheme">): void {
    app.registerLinkScheme(this.scheme);
  }

  /**
   * The arguments may be those of a later start: the system starts the application anew for
   * each link. False when there is none among them.
   */
  ingestArguments(argv: readonly string[]): boolean {
    const link = argv.find((argument) => /^orvane-desktop(?:-dev)?:\/\//.test(argument));
    if (link) this.ingestRawUrl(link);
    return link !== undefined;
  }

  ingestRawUrl(rawUrl: string): void {
    const link = parseDeepLink(rawUrl);
    if (!link) return;
    if (this.#listener) this.#listener(link);
    else this.#pending.push(link);
  }

  onDeepLink(listener: (link: DeepLink) => void): void {
    this.#listener = listener;
    for (const link of this.#pending.splice(0)) listener(link);
  }
}

export function parseDeepLink(rawUrl: string): DeepLink | undefined {
  if (!URL.canParse(rawUrl)) return undefined;
  const { protocol, host, pathname, search, searchParams } = new URL(rawUrl);
  if (!/^orvane-desktop(?:-dev)?:$/.test(protocol)) return undefined;
  if (host === "auth" && pathname.startsWith("/callback")) {
    const code = searchParams.get("code");
    const state = searchParams.get("state");
    return code && state ? { kind: "oauth_callback", rawUrl, code, state } : undefined;
  }
  const [, invited] = /^\/join\/([^/]+)$/.exec(pathname) ?? [];
  if (host === "app" && invited) {
    const link = invitationLink(searchParams.get("service") ?? "", invited);
    return readInvitation(link) ? { kind: "invitation", link } : undefined;
  }
  const place = host === "app" ? `/app${pathname}` : pathname;
  const target = resolveAppLink(`${serviceLinks.baseOrigin}${place}${search}`, null, serviceLinks);
  return target.kind === "unsupported" ? undefined : { kind: "app_link", target };
}

/** Where the main window goes for a link. Other targets only bring it forward. */
export function navigationOf(target: AppLinkTarget): NavigateToPayload | undefined {
  if (target.kind === "conversation") {
    const { workspaceId, convStreamId, messageId } = target;
    return {
      workspaceId: workspaceId ?? "",
      convStreamId,
      ...(messageId !== undefined && { messageId }),
    };
  }
  if (target.kind === "settings") {
    return { workspaceId: target.workspaceId ?? "", settingsTab: target.tab };
  }
  return undefined;
}
