// By this name a Linux desktop finds out which program a window belongs to, and so its
// picture and its place in the panel.

import { APP_ORIGIN } from "@orvane/protocol/origins";

/** People read it in some panels. */
export const WINDOW_CLASS = "Orvane";

/** The name that windows have in this session. */
export function windowClass(): string {
  // There the browser names them after the address of their page, whatever it is told. All pages
  // with a window have addresses that come to the same name.
  return process.env.WAYLAND_DISPLAY
    ? `chrome-${new URL(APP_ORIGIN).hostname}____-Default`
    : WINDOW_CLASS;
}
