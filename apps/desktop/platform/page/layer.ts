// Where the host draws in a window: a closed tree of its own beside the page's
// body, in a world that the page's scripts never enter. It takes the page's colours
// where the page names them, and never the focus, so that what a menu does still
// happens where the person was.

const style = `
:host { all: initial; color-scheme: inherit; }
* {
  box-sizing: border-box;
  font: 13px/18px var(--ui-font, system-ui, sans-serif);
  color: var(--color-foreground, light-dark(#1b1e2b, #e8eaf2));
  user-select: none;
  cursor: default;
}
button { border: 0; background: none; text-align: start; }
.bar {
  position: fixed; inset: 0 0 auto; height: 28px; padding: 2px 6px; z-index: 40;
  display: flex; gap: 2px;
  background: var(--color-rail, light-dark(#ecedf4, #0b0d12));
}
.bar[hidden] { display: none; }
.bar button { padding: 3px 8px; border-radius: 6px; white-space: nowrap; }
.bar button.active, .menu button.active { background: var(--color-accent, light-dark(#e9ebf4, #282d3a)); }
/* Views lie above what a page lays out, and below all that it opens over it, from 20 on. */
.view { position: fixed; inset: 0 auto auto 0; border: 0; z-index: 15; zoom: var(--view-zoom, 1); }
.menu, .dialog {
  position: fixed; margin: 0; border: 0; outline: 0;
  background: var(--color-popover, light-dark(#fff, #1f222d));
  box-shadow: 0 0 0 1px var(--color-border, light-dark(#e4e6ee, #282c38)),
    0 8px 28px rgb(var(--shadow, 0 0 0) / 0.2);
}
.menu {
  inset: 0 auto auto 0; min-width: 180px; max-width: 420px; max-height: calc(100vh - 8px);
  overflow-y: auto; padding: 4px; border-radius: 10px;
}
.menu button {
  display: flex; align-items: center; width: 100%; min-height: 26px; padding: 3px 8px;
  border-radius: 6px;
}
.menu button[aria-disabled="true"] { opacity: 0.5; }
.menu .mark { width: 18px; flex: none; }
.menu .label { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.menu .keys { padding-inline-start: 24px; color: var(--color-muted-foreground, light-dark(#5f6579, #a0a6ba)); }
.menu hr { margin: 4px 8px; border: 0; border-top: 1px solid var(--color-border, light-dark(#e4e6ee, #282c38)); }
.dialog {
  inset: 0; margin: auto; width: min(420px, calc(100vw - 32px)); height: fit-content;
  max-height: calc(100vh - 32px); overflow: auto; padding: 20px; border-radius: 14px;
  overflow-wrap: anywhere;
}
.dialog::backdrop { background: rgb(0 0 0 / 0.35); }
.dialog h2 { margin: 0 0 6px; font: 600 15px/21px var(--ui-font, system-ui, sans-serif); }
.dialog p { margin: 0 0 12px; white-space: pre-wrap; }
.dialog .question { outline: 0; }
.dialog .heard { position: absolute; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%); }
.dialog .detail { color: var(--color-muted-foreground, light-dark(#5f6579, #a0a6ba)); }
.dialog label { display: flex; gap: 8px; align-items: center; margin-bottom: 12px; }
.dialog .buttons { display: flex; flex-flow: row-reverse wrap; gap: 8px; }
/* They take no answer before the question could be read. */
.dialog .buttons { animation: unread 0.5s steps(1, end); }
@keyframes unread { from { opacity: 0.5; } }
.dialog button {
  min-height: 32px; padding: 6px 14px; border-radius: 8px;
  background: var(--color-muted, light-dark(#f1f2f7, #20242f));
}
.dialog button.default {
  background: var(--color-primary, light-dark(#4453d6, #8b97ff));
  color: var(--color-primary-foreground, light-dark(#fff, #10121a));
}
.dialog button:focus-visible { outline: 2px solid var(--color-ring, #7e8aec); outline-offset: 2px; }
/* High contrast may take shadows and backgrounds away. */
@media (forced-colors: active), (prefers-contrast: more) {
  .menu, .dialog, .dialog button { border: 1px solid; }
  .bar button.active, .menu button.active { outline: 2px solid; outline-offset: -2px; }
}
.spoken { position: fixed; top: 0; width: 1px; height: 1px; overflow: hidden; clip-path: inset(50%); }
`;

const roots = new Map<Element, ShadowRoot>();

/** Within the layers, too, where the page sees nothing. */
export function focusedElement(): Element | null {
  const { activeElement } = document;
  return (activeElement && roots.get(activeElement)?.activeElement) ?? activeElement;
}

export function isLayer(target: EventTarget | null): boolean {
  return target instanceof Element && roots.has(target);
}

/** Whether keys type something where the focus is. */
export function isInField(): boolean {
  const focused = focusedElement();
  return (
    focused instanceof HTMLElement &&
    (focused.isContentEditable || focused.matches("input, textarea, select"))
  );
}

export class Layer {
  readonly #host = document.createElement("div");
  readonly #root = this.#host.attachShadow({ mode: "closed" });
  readonly #spoken = element("div", { className: "spoken", ariaLive: "assertive" });

  constructor() {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(style);
    this.#root.adoptedStyleSheets = [sheet];
    this.#root.append(this.#spoken);
    roots.set(this.#host, this.#root);
    whenRooted(() => document.documentElement.append(this.#host));
  }

  add(child: HTMLElement): void {
    this.#root.append(child);
  }

  /** All that lies beside it can't be found or reached meanwhile, but by looking at it. */
  setAlone(isAlone: boolean): void {
    for (const other of document.documentElement.children)
      if (other !== this.#host && other instanceof HTMLElement) other.inert = isAlone;
  }

  /** True for anything that happens inside the layer, seen from outside it. */
  holds(event: Event): boolean {
    return event.target === this.#host;
  }

  /** Those who hear the menu are told, as the focus stays in the page. */
  say(text: string): void {
    this.#spoken.textContent = text;
  }
}

/** Runs as soon as the document has its root element, before anything is painted. */
export function whenRooted(run: () => void): void {
  if (document.documentElement) {
    run();
    return;
  }
  const observer = new MutationObserver(() => {
    if (!document.documentElement) return;
    observer.disconnect();
    run();
  });
  observer.observe(document, { childList: true });
}

export function element<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<HTMLElementTagNameMap[Name]> = {},
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const made = Object.assign(document.createElement(name), properties);
  made.append(...children);
  return made;
}
