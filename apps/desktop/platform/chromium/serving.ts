// What the workbench's pages may reach: our own origins, answered by the shell, and
// the https addresses that their policy admits, fetched by us.

import { forwardRequest } from "../forward-request.ts";
import type { HostRequest, HostResponse, PagePermission, Profile } from "../host.ts";
import type { DevToolsSession } from "./devtools.ts";
import { interceptRequests, type PausedRequest, type Verdict } from "./interception.ts";

type Handler = (request: HostRequest) => Promise<HostResponse>;

const refusal: Verdict = { kind: "refuse" };

export class ServedProfile implements Profile {
  private readonly handlers = new Map<string, Handler>();
  private readonly rewrites: { prefix: string; rewrite: (headers: Headers) => Headers }[] = [];
  private readonly grants = new Map<string, readonly PagePermission[]>();
  private browser: DevToolsSession | undefined;

  constructor(
    /** Decides about new documents in our windows. */
    private readonly mayNavigate: (frameId: string, url: string) => boolean,
    /** Answers for views, whose frames are in our windows but none of ours. */
    private readonly openView: (request: PausedRequest) => Promise<Verdict> | undefined,
    /** A development page server, which the browser may reach by itself. */
    private readonly pageServer: string | undefined,
  ) {}

  serve(origin: string, handler: Handler): void {
    this.handlers.set(origin, handler);
  }

  rewriteHeaders(prefix: string, rewrite: (headers: Headers) => Headers): void {
    this.rewrites.push({ prefix, rewrite });
  }

  grant(origin: string, permissions: readonly PagePermission[]): void {
    this.grants.set(origin, permissions);
    this.applyGrants();
  }

  /** What no page's session has caught: workers that several pages share, and the like. */
  async start(browser: DevToolsSession): Promise<void> {
    this.browser = browser;
    this.applyGrants();
    await interceptRequests(browser, (request) => this.decide(request, async () => refusal));
  }

  async watchPage(session: DevToolsSession): Promise<void> {
    await interceptRequests(session, (request) => this.decide(request, () => this.fetch(request)));
  }

  private async decide(request: PausedRequest, others: () => Promise<Verdict>): Promise<Verdict> {
    const { url, frameId, isDocument } = request;
    if (isDocument && frameId && !this.mayNavigate(frameId, url)) return { kind: "stay" };
    return (await this.own(request)) ?? others();
  }

  private async own(request: PausedRequest): Promise<Verdict | undefined> {
    const { origin } = new URL(request.url);
    const handler = this.handlers.get(origin);
    if (handler) return { kind: "answer", response: await handler(request) };
    if (this.pageServer && origin === this.pageServer) return { kind: "pass" };
    return this.openView(request);
  }

  private async fetch(request: PausedRequest): Promise<Verdict> {
    const { url } = request;
    if (!/^https:/i.test(url)) return refusal;
    const rewrite = this.rewrites.find(({ prefix }) => url.startsWith(prefix))?.rewrite;
    const headers = rewrite ? rewrite(request.headers) : request.headers;
    return { kind: "answer", response: await forwardRequest({ ...request, headers }) };
  }

  private applyGrants(): void {
    const names = {
      microphone: "audioCapture",
      clipboardWrite: "clipboardSanitizedWrite",
    } as const;
    for (const [origin, permissions] of this.grants) {
      this.browser?.tell("Browser.grantPermissions", {
        origin,
        permissions: permissions.map((permission) => names[permission]),
      });
    }
  }
}
