// The entries behind "More actions", which depend on what is shown and how.

import type { PopupMenuItem } from "@orvane/protocol/bridge";
import type { PlainTextKey } from "../../i18n/catalogs/en.ts";
import type { TextFunction } from "../../i18n/provider.tsx";
import { revealText } from "../files/reveal-text.ts";

/**
 * Turns yes-or-no facts about the shown file into the items of a popup menu, in a fixed order. A
 * condition that doesn't hold leaves false in the list, and the filter at the end takes it out.
 * Each entry carries its action as its id, so the caller can find what to run by it; nothing is
 * run or remembered here.
 */
export interface PanelMenuFacts {
  readonly isRunningPage: boolean;
  readonly hasWebAddress: boolean;
  /** Drawn from a text that can be shown instead. */
  readonly hasSource: boolean;
  /**
   * The label names the view that a click leads to: true gives view_rendered, false gives
   * view_source.
   */
  readonly showSource: boolean;
  readonly canWrap: boolean;
  readonly wrapLines: boolean;
  readonly canCopy: boolean;
  readonly copied: boolean;
  readonly canForward: boolean;
  readonly canReveal: boolean;
}

export type PanelAction =
  | "refresh"
  | "open_browser"
  | "toggle_source"
  | "toggle_wrap"
  | "copy_all"
  | "forward"
  | "open_default"
  | "reveal_finder"
  | "save_as";

export function panelMenu(facts: PanelMenuFacts, t: TextFunction): PopupMenuItem[] {
  const separator = { type: "separator" } as const;
  // Without a third argument the item has no checked field at all, while false keeps it. So
  // wrapping can be shown as switched off.
  const entry = (id: PanelAction, key: PlainTextKey, checked?: boolean): PopupMenuItem => ({
    id,
    label: t(key),
    ...(checked !== undefined && { checked }),
  });
  const { hasSource, showSource, canWrap, canCopy } = facts;
  // Two entries have no condition, so the menu isn't empty even when all facts are false.
  return [
    facts.isRunningPage && entry("refresh", "desktop.preview.refresh"),
    facts.isRunningPage &&
      facts.hasWebAddress &&
      entry("open_browser", "desktop.preview.open_in_browser"),
    facts.isRunningPage && separator,
    hasSource &&
      entry("toggle_source", `desktop.preview.view_${showSource ? "rendered" : "source"}`),
    hasSource && !canWrap && !canCopy && separator,
    canWrap && entry("toggle_wrap", "desktop.preview.wrap_lines", facts.wrapLines),
    canCopy && entry("copy_all", `desktop.preview.${facts.copied ? "copied" : "copy_all"}`),
    canCopy && separator,
    facts.canForward && entry("forward", "desktop.preview.forward"),
    entry("open_default", "desktop.preview.open_default_app"),
    facts.canReveal && entry("reveal_finder", revealText),
    entry("save_as", "desktop.preview.save_as"),
  ].filter((item) => item !== false);
}
