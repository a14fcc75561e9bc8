import { WRITTEN_ANEW } from "../page/relay-messages.ts";

/**
 * Runs before a page's own scripts, which could otherwise rid themselves of our listeners. A late
 * `write` opens the document by itself, and the first script in what is written comes at once. So
 * it is opened by an empty text before.
 */
export const tellOfWriting = `{
  const { Event, trustedTypes } = window;
  const { apply } = Reflect;
  const { dispatchEvent } = EventTarget.prototype;
  const { open, write, writeln } = Document.prototype;
  const windowOf = Object.getOwnPropertyDescriptor(Document.prototype, "defaultView").get;
  const navigationOf = Object.getOwnPropertyDescriptor(window, "navigation").get;
  const tell = (page) => {
    const shown = apply(windowOf, page, []);
    if (shown) apply(dispatchEvent, apply(navigationOf, shown, []), [new Event("${WRITTEN_ANEW}")]);
  };
  const begin = (page) => {
    apply(write, page, [trustedTypes?.emptyHTML ?? ""]);
    tell(page);
  };
  Object.assign(Document.prototype, {
    open(...how) {
      const opened = apply(open, this, how);
      tell(this);
      return opened;
    },
    write(...text) {
      begin(this);
      apply(write, this, text);
    },
    writeln(...text) {
      begin(this);
      apply(writeln, this, text);
    },
  });
}`;
