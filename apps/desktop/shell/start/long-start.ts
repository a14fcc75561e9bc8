// A core that repairs its store, or brings it into a new form, takes its time. Whoever saw
// nothing meanwhile would take the application for dead, and end it.

import { workOn } from "@orvane/local-core/store/store-files";
import { normalizeLocale } from "@orvane/protocol/i18n/locales";
import type { HostWindow, WindowHost } from "../../platform/host.ts";
import { shellTextIn } from "../texts.ts";
import { savedLocale } from "./browser-language.ts";

type Work = NonNullable<ReturnType<typeof workOn>>;

const LOOK_MS = 250;
/** A small store is done before anybody could read of it. */
const LONG_MS = 750;

export class LongStart {
  #window: HostWindow | undefined;
  #shown: Work | undefined;
  #since: number | undefined;
  readonly #timer = setInterval(() => this.#look(), LOOK_MS);

  readonly #host: Pick<WindowHost, "app" | "windows">;
  readonly #dataDir: string;
  readonly #onShown: () => void;

  constructor(host: Pick<WindowHost, "app" | "windows">, dataDir: string, onShown: () => void) {
    this.#host = host;
    this.#dataDir = dataDir;
    this.#onShown = onShown;
  }

  /** The application's own window takes over. */
  end(main: HostWindow): void {
    clearInterval(this.#timer);
    main.onReadyToShow(() => this.#window?.destroy());
  }

  #look(): void {
    const work = workOn(this.#dataDir);
    if (!work) return;
    this.#since ??= performance.now();
    if (work === this.#shown || performance.now() - this.#since < LONG_MS) return;
    this.#shown = work;
    this.#show(work);
  }

  #show(work: Work): void {
    const { app, windows } = this.#host;
    const locale = savedLocale(this.#dataDir) ?? normalizeLocale(app.systemLanguages()[0]);
    const title = shellTextIn(locale, `desktop.startup.${work}_title`);
    const body = shellTextIn(locale, `desktop.startup.${work}_body`);
    if (!this.#window) {
      this.#window = windows.create({
        width: 520,
        height: 260,
        show: true,
        resizable: false,
        page: { bridgeScript: null },
      });
      this.#window.onReadyToShow(this.#onShown);
    }
    void this.#window.page.load(pageOf(title, body));
  }
}

/** Nothing is there yet that could serve a page of ours. */
function pageOf(title: string, body: string): string {
  const page = `<!doctype html><meta charset="utf-8"><title>${title}</title><style>
    :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif }
    body { margin: 0; padding: 40px; background: light-dark(#fff, #0f1115) }
    h1 { margin: 0 0 8px; font-size: 19px }
    p { margin: 0 0 24px; opacity: .75 }
    progress { width: 100% }
  </style><h1>${title}</h1><p>${body}</p><progress></progress>`;
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
}
