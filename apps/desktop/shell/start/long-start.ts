// A core that repairs its store, or brings it into a new form, takes its time. Whoever saw
// nothing meanwhile would take the application for dead, and end it.

import { workOn } from "@orvane/local-core/store/store-files";
import { APP_ORIGIN } from "@orvane/protocol/origins";
import type { HostResponse, HostWindow, WindowHost } from "../../platform/host.ts";
import { type HeaderList, SECURITY_HEADERS } from "../schemes/responses.ts";
import { shellTextIn } from "../texts.ts";
import { firstLocale } from "./browser-language.ts";

type StartHost = Pick<WindowHost, "app" | "profile" | "windows">;
type Work = NonNullable<ReturnType<typeof workOn>>;

/** Our own pages may be loading meanwhile. Without the port, their windows are named in the same way. */
const START_ORIGIN = `${APP_ORIGIN}:444`;
/** The browser keeps a place for it, which is no other window's. */
const START_PAGE = ":*";

const LOOK_MS = 100;
/** A small store is done before anybody could read of it. */
const LONG_MS = 400;

export class LongStart {
  #window: HostWindow | undefined;
  #shown: Work | undefined;
  #since: number | undefined;
  readonly #timer = setInterval(() => this.#look(), LOOK_MS);

  readonly #host: StartHost;
  readonly #dataDir: string;
  readonly #onShown: () => void;

  constructor(host: StartHost, dataDir: string, onShown: () => void) {
    this.#host = host;
    this.#dataDir = dataDir;
    this.#onShown = onShown;
  }

  get isNeeded(): boolean {
    return workOn(this.#dataDir) !== undefined;
  }

  /** The application's own window takes over. Whoever has closed it by now wants nothing more. */
  end(main: HostWindow): void {
    clearInterval(this.#timer);
    if (this.#window && main.isDestroyed()) this.#host.app.quit();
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
    const { app, profile, windows } = this.#host;
    const locale = firstLocale(app, this.#dataDir);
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
    profile.serve(START_ORIGIN, async () => pageOf(title, body));
    void this.#window.page.load(`${START_ORIGIN}/${START_PAGE}`);
  }
}

function pageOf(title: string, body: string): HostResponse {
  const page = `<!doctype html><title>${title}</title><style>
    :root { color-scheme: light dark; font: 15px/1.5 system-ui, sans-serif }
    body { margin: 0; padding: 40px; background: light-dark(#fff, #0f1115) }
    h1 { margin: 0 0 8px; font-size: 19px }
    p { margin: 0 0 24px; opacity: .75 }
    progress { width: 100% }
  </style><h1>${title}</h1><p>${body}</p><progress></progress>`;
  const headers: HeaderList = [["Content-Type", "text/html; charset=utf-8"], ...SECURITY_HEADERS];
  return { status: 200, headers, body: new TextEncoder().encode(page) };
}
