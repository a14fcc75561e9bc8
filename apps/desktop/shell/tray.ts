// The icon in the system's tray, and its menu, which is its only interface.

import { join } from "node:path";
import type { PlainDesktopTextKey } from "@orvane/protocol/i18n/desktop/en";
import type { App, Tray, TrayIcon } from "../platform/host.ts";
import type { NamedWorkspace } from "./menus/application-menu.ts";
import { shellText } from "./texts.ts";
import type { WindowManager } from "./windows/window-manager.ts";

/** The local host program, so far as the menu tells of it. */
export interface HostStatus {
  /**
   * Any value but "running" makes the menu say that the computer is not connected, whatever the
   * link's state is.
   */
  readonly install_state: string;
  readonly workspace_link?: { readonly workspace_id: string; readonly state: string } | null;
}

export interface TrayParts {
  readonly tray: Tray;
  readonly app: Pick<App, "paths" | "quit">;
  readonly name: string;
  readonly windowManager: Pick<WindowManager, "openOrFocusMain" | "toggleQuickAsk">;
  readonly quickAskAccelerator: () => string | undefined;
  readonly openComputerSettings: () => void;
  readonly onRestartToUpdate: () => void;
}

/**
 * A state without an entry here is shown as not linked.
 */
const linkStates: Readonly<Record<string, PlainDesktopTextKey>> = {
  linked: "desktop.tray.state_linked",
  connecting: "desktop.tray.state_connecting",
  error: "desktop.tray.state_error",
};

export class TrayController {
  /**
   * Undefined before `install` and after `dispose`. The setters still keep what they are told
   * then, and the menu is left out.
   */
  #icon: TrayIcon | undefined;
  #signedIn = false;
  #hostStatus: HostStatus | undefined;
  /**
   * Gives the linked workspace its name. A link to one that isn't in this list shows no status.
   */
  #spaces: readonly NamedWorkspace[] = [];
  #readyVersion: string | undefined;

  readonly #parts: TrayParts;

  constructor(parts: TrayParts) {
    this.#parts = parts;
  }

  /**
   * Draws the menu at once, from whatever the setters were told before the icon was there.
   */
  install(): void {
    const { tray, app, name } = this.#parts;
    this.#icon = tray.create(join(app.paths.resources, "tray", "trayTemplate.png"), true);
    this.#icon?.setTooltip(name);
    this.rebuildMenu();
  }

  setSignedIn(signedIn: boolean): void {
    // The same value again builds no new menu. Host status and workspaces come as objects and
    // aren't compared, so those two setters always rebuild.
    if (signedIn === this.#signedIn) return;
    this.#signedIn = signedIn;
    this.rebuildMenu();
  }

  updateHostStatus(status: HostStatus): void {
    this.#hostStatus = status;
    this.rebuildMenu();
  }

  setSpaces(spaces: readonly NamedWorkspace[]): void {
    this.#spaces = spaces;
    this.rebuildMenu();
  }

  /** The version of a downloaded update that waits for a restart. */
  updateReadyVersion(version: string | undefined): void {
    if (version === this.#readyVersion) return;
    this.#readyVersion = version;
    this.rebuildMenu();
  }

  dispose(): void {
    this.#icon?.destroy();
    this.#icon = undefined;
  }

  /**
   * Builds the whole menu anew from the fields. The accelerator and the language are read at this
   * moment and nothing here watches them, so whoever changes one has to call this method.
   */
  rebuildMenu(): void {
    const { app, name, windowManager, quickAskAccelerator } = this.#parts;
    const signedIn = this.#signedIn;
    const version = this.#readyVersion;
    const accelerator = quickAskAccelerator();
    const status = this.#spaceStatusLabel();
    this.#icon?.setMenu([
      {
        label: shellText("desktop.tray.open"),
        click: () => void windowManager.openOrFocusMain(),
      },
      ...(version === undefined
        ? []
        : [
            {
              label: shellText("desktop.about.install_update", { version }),
              click: this.#parts.onRestartToUpdate,
            },
          ]),
      {
        label: shellText("desktop.menu.quick_ask"),
        ...(accelerator && { accelerator, showOnly: true }),
        // Without an accelerator the spread above adds nothing, and the item still works by a
        // click.
        click: () => void windowManager.toggleQuickAsk(),
      },
      { type: "separator" },
      ...(status === undefined ? [] : [{ label: status, enabled: false }]),
      {
        label: shellText("desktop.tray.computer_settings"),
        enabled: signedIn,
        click: this.#parts.openComputerSettings,
      },
      { type: "separator" },
      { label: shellText("desktop.menu.quit", { name }), click: () => app.quit() },
    ]);
  }

  /**
   * Needs a signed-in person, a link and a known workspace, or there is no line at all. A running
   * host linked to "Studio" in state "linked" gives "Studio: Connected"; the same link with the
   * host "stopped" gives "Studio: Not connected".
   */
  #spaceStatusLabel(): string | undefined {
    const link = this.#hostStatus?.workspace_link;
    // Without a link this looks for an undefined id and finds nothing; the check below covers both
    // cases.
    const workspace = this.#spaces.find(({ id }) => id === link?.workspace_id);
    if (!this.#signedIn || !link || !workspace) return undefined;
    const isRunning = this.#hostStatus?.install_state === "running";
    // The link's state counts only while the host runs, since a stopped one may still report its
    // last link.
    const key = isRunning ? linkStates[link.state] : undefined;
    const state = shellText(key ?? "desktop.computer.not_linked");
    return shellText("desktop.tray.space_status", { workspace: workspace.name, state });
  }
}
