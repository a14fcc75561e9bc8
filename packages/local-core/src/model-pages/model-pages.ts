// Lending a model: the core shows the person's browser a page, where they pick a service or name
// a server of their own. The key goes from there to the core alone.

import { type LentServer, type ModelServers, UnreadableSettings } from "@orvane/model-servers";
import { oneTimeSecret, type PageAnswer, type PageRequest } from "../browser-pages/page-server.ts";
import { Visits } from "../browser-pages/visits.ts";
import type { LastingCommand } from "../call.ts";
import type { CoreWith } from "../core-base.ts";
import { expiredPage, type LendingNote, modelPage, OWN, type Typed } from "./page.ts";
import { addressOf, serviceAt, serviceNamed } from "./typed-server.ts";

interface Visit {
  /** Whoever lends a model here pays for it. */
  readonly accountKey: string;
  /**
   * Keys that were typed, by what stands for them in the field when the page is shown again: no
   * page gives a key back.
   */
  readonly keys: Map<string, string>;
}

export const openModelPage: LastingCommand<
  "host.openModelPage",
  { modelPages: ModelPages }
> = async ({ core, accountKey }) => {
  await core.modelPages.open(accountKey);
};

export class ModelPages {
  readonly #visits = new Visits<Visit>(
    (request) => this.#answer(request),
    () => this.#expired().html,
  );
  readonly #core: CoreWith<{ models: ModelServers }>;

  constructor(core: CoreWith<{ models: ModelServers }>) {
    this.#core = core;
  }

  open(accountKey: string): Promise<void> {
    return this.#visits.begin("/models", { accountKey, keys: new Map() });
  }

  stop(): void {
    this.#visits.stop();
  }

  async #answer({ address, form, nonce }: PageRequest): Promise<PageAnswer> {
    const visit = this.#visits.find(address);
    if (address.pathname !== "/models" || !visit) return this.#expired();
    if (!form) {
      await this.#core.models.refresh();
      return { ...this.#show(nonce, this.#toRenew()), status: 200 };
    }
    return form.get("do") === "take_back"
      ? this.#takeBack(nonce, { name: form.get("name") ?? "", url: form.get("url") ?? "" })
      : this.#lend(nonce, visit, form);
  }

  /** Where a key is refused, a new one is all that is left to enter. */
  #toRenew(): { readonly note?: LendingNote; readonly typed?: Typed } {
    const refused = this.#core.models.lent.find(
      ({ from, trouble }) => from === "file" && trouble === "refused_key",
    );
    if (!refused) return {};
    const service = serviceAt(refused.url)?.name ?? OWN;
    return { note: "refused_key", typed: { service, address: refused.url, key: "" } };
  }

  async #lend(
    nonce: string,
    { accountKey, keys }: Visit,
    form: URLSearchParams,
  ): Promise<PageAnswer> {
    const given = form.get("key") ?? "";
    const key = keys.get(given) ?? given.trim();
    const service = form.get("service") ?? "";
    const typed = { service, address: form.get("address") ?? "", key: "" };
    const known = serviceNamed(service);
    const server = known ?? { name: "", url: addressOf(typed.address) };
    const { models } = this.#core;
    const problem =
      service === ""
        ? "no_service"
        : await noteOfFailure(() => models.lend({ ...server, key: key || null }, accountKey));
    if (!problem) return this.#show(nonce, { note: "lent" });
    const standIn = key && oneTimeSecret();
    if (key) keys.set(standIn, key);
    return this.#show(nonce, { note: problem, typed: { ...typed, key: standIn } });
  }

  async #takeBack(nonce: string, server: Pick<LentServer, "name" | "url">): Promise<PageAnswer> {
    const takeBack = () => this.#core.models.takeBack(server).then(() => "taken_back" as const);
    return this.#show(nonce, { note: await noteOfFailure(takeBack) });
  }

  #show(nonce: string, more: { readonly note?: LendingNote; readonly typed?: Typed }): PageAnswer {
    const { models, preferences } = this.#core;
    const isUnreadable = models.troubles.some(({ kind }) => kind === "unreadable");
    const html = modelPage({
      locale: preferences.locale,
      nonce,
      servers: models.lent,
      thinking: models.find(null)?.name,
      path: models.path,
      ...(isUnreadable && { note: "unreadable" }),
      ...more,
    });
    return { status: more.typed ? 422 : 200, html };
  }

  #expired(): PageAnswer {
    return { status: 410, html: expiredPage(this.#core.preferences.locale) };
  }
}

/** The trouble that a step tells of, or what went wrong with the file. */
async function noteOfFailure(
  step: () => Promise<LendingNote | undefined>,
): Promise<LendingNote | undefined> {
  try {
    return await step();
  } catch (error) {
    if (error instanceof UnreadableSettings) return "unreadable";
    console.error("[Core] models.json could not be written:", error);
    return "unsaved";
  }
}
