// Somebody presses a button in Orvane, and goes on in their browser. Each such visit has a secret
// address that lasts ten minutes. Whoever comes later is told so.

import {
  oneTimeSecret,
  type PageAnswer,
  type PageRequest,
  PageServer,
  showInBrowser,
} from "./page-server.ts";

const LIFE_MS = 10 * 60_000;

export class Visits<Visit> {
  readonly #pages: PageServer;
  readonly #visits = new Map<string, { readonly visit: Visit; readonly endsAt: number }>();

  constructor(answer: (request: PageRequest) => Promise<PageAnswer>, refusal: () => string) {
    this.#pages = new PageServer(answer, refusal);
  }

  async begin(path: string, visit: Visit): Promise<void> {
    const secret = oneTimeSecret();
    const origin = await this.#pages.start();
    this.#visits.set(secret, { visit, endsAt: Date.now() + LIFE_MS });
    setTimeout(() => this.#visits.delete(secret), LIFE_MS).unref();
    showInBrowser(`${origin}${path}?page=${secret}`);
  }

  find({ searchParams }: URL): Visit | undefined {
    const found = this.#visits.get(searchParams.get("page") ?? "");
    // Timers stand still while a computer sleeps.
    return found && Date.now() <= found.endsAt ? found.visit : undefined;
  }

  end(visit: Visit): void {
    for (const [secret, one] of this.#visits) if (one.visit === visit) this.#visits.delete(secret);
  }

  stop(): void {
    this.#pages.stop();
    this.#visits.clear();
  }
}
