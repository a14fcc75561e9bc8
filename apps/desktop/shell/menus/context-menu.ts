// The menu of a right click in a page of ours.

import { cutText } from "@orvane/protocol/cut-text";
import type { PlainDesktopTextKey } from "@orvane/protocol/i18n/desktop/en";
import { APP_ORIGIN } from "@orvane/protocol/origins";
import type { ContextMenuRequest, MenuItem, Page, WindowHost } from "../../platform/host.ts";
import { shellText } from "../texts.ts";

/**
 * Bounds only the label of the look-up entry, measured as string length. The click still hands
 * over the whole selection.
 */
const LOOK_UP_LENGTH = 24;
const MOST_SUGGESTIONS = 5;

interface MenuActions {
  copyText(text: string): void;
  addToDictionary(word: string): void;
  /** Only a Mac has a dictionary for everybody. */
  readonly lookUp?: ((text: string) => void) | undefined;
}

/**
 * Wires the host to contextMenu once for each page. The actions are built here a single time,
 * while the window and the template are worked out anew at each right click.
 */
export function installContextMenu(
  page: Page,
  {
    app,
    windows,
    menus,
    system,
    profile,
  }: Pick<WindowHost, "app" | "windows" | "menus" | "system" | "profile">,
): void {
  // The text goes into the address encoded, since a selection may hold spaces or slashes. A
  // failure is only logged, so the click never leaves an unhandled rejection.
  const lookUp = (text: string) =>
    void system
      .openExternal(`dict://${encodeURIComponent(text)}`)
      .catch((error) => console.warn("[Main] the dictionary did not open:", error));
  const actions = {
    copyText: system.clipboardWriteText,
    addToDictionary: (word: string) => profile.addToDictionary(word),
    lookUp: app.os === "macos" ? lookUp : undefined,
  };
  page.onContextMenu((request) => {
    const window = windows.fromPage(page);
    const template = contextMenu(request, page, actions);
    const { x, y } = request;
    // An empty template is normal, for instance on plain ground with nothing selected, and then no
    // menu opens.
    if (window && template.length > 0) menus.popup(template, { window, x, y });
  });
}

export function contextMenu(
  { misspelled, suggestions, linkUrl, hasImage, editable, can, selection }: ContextMenuRequest,
  page: Pick<Page, "edit" | "copyImage" | "replaceWord">,
  { copyText, addToDictionary, lookUp }: MenuActions,
): MenuItem[] {
  // Whitespace of any kind shrinks to single spaces, so a selection of blanks alone becomes "" and
  // counts as no selection for both Look Up and Copy.
  const selected = selection.trim().replace(/\s+/g, " ");
  const shortened =
    selected.length > LOOK_UP_LENGTH ? `${cutText(selected, LOOK_UP_LENGTH)}…` : selected;
  const edit = (action: keyof typeof can, key: PlainDesktopTextKey): MenuItem => ({
    label: shellText(key),
    enabled: can[action],
    click: () => page.edit(action),
  });
  const copy = edit("copy", "desktop.menu.copy");
  const corrections = suggestions
    .slice(0, MOST_SUGGESTIONS)
    .map((label): MenuItem => ({ label, click: () => page.replaceWord(label) }));
  // The order here is the order on screen. A group that doesn't apply stays an empty array, to be
  // dropped below.
  const groups: MenuItem[][] = [
    misspelled === ""
      ? []
      : [
          ...(corrections.length > 0
            ? corrections
            : [{ label: shellText("desktop.menu.no_guesses"), enabled: false }]),
          {
            label: shellText("desktop.menu.add_to_dictionary"),
            click: () => addToDictionary(misspelled),
          },
        ],
    lookUp && selected !== ""
      ? [
          {
            label: shellText("desktop.menu.look_up", { text: shortened }),
            click: () => lookUp(selected),
          },
        ]
      : [],
    [
      ...(leadsOutside(linkUrl)
        ? [{ label: shellText("desktop.menu.copy_link"), click: () => copyText(linkUrl) }]
        : []),
      ...(hasImage
        ? [{ label: shellText("desktop.menu.copy_image"), click: () => page.copyImage() }]
        : []),
    ],
    editable
      ? [edit("cut", "desktop.menu.cut"), copy, edit("paste", "desktop.menu.paste")]
      : selected === ""
        ? []
        : [copy],
    editable ? [edit("selectAll", "desktop.menu.select_all")] : [],
  ];
  // Empty groups must go before the separators are added: index 0 is then the first group that
  // shows, and no separator can lead, trail or stand twice.
  return groups
    .filter((group) => group.length > 0)
    .flatMap((group, at) => (at === 0 ? group : [{ type: "separator" } as const, ...group]));
}

/** Places within the application have addresses that no browser knows. */
function leadsOutside(url: string): boolean {
  // The slash after the origin matters: without it, a foreign address whose host merely begins
  // with the same characters would count as ours.
  return /^(?:https?|mailto):/i.test(url) && !url.startsWith(`${APP_ORIGIN}/`);
}
