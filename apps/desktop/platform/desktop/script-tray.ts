// The icon where none but the system's own script language can put one. A script holds
// it for us, and ends when its input closes: with the icon, or with us.

import { type ChildProcess, spawn } from "node:child_process";
import { dirname, join } from "node:path";
import { createInterface } from "node:readline";
import { chordLabel, parseAccelerator } from "../accelerators.ts";
import type { MenuItem, Tray, TrayIcon } from "../host.ts";

/** What runs the script that lies beside the icon's picture, for each system. */
const scripts: { readonly [System in NodeJS.Platform]?: readonly string[] } = {
  darwin: ["osascript", "-l", "JavaScript", "menu-bar.js"],
  win32: [
    ...["powershell", "-NoProfile", "-STA", "-ExecutionPolicy", "Bypass"],
    ...["-File", "notify-icon.ps1"],
  ],
};

const os = process.platform === "darwin" ? "macos" : "windows";

export function scriptTray(command = scripts[process.platform]): Tray {
  return {
    create(image) {
      const [program = "", ...args] = command ?? [];
      const script = join(dirname(image), args.pop() ?? "");
      return program === "" ? undefined : new ScriptTrayIcon(program, [...args, script, image]);
    },
  };
}

class ScriptTrayIcon implements TrayIcon {
  readonly #script: ChildProcess;
  #tooltip = "";
  #items: readonly MenuItem[] = [];

  constructor(program: string, args: readonly string[]) {
    this.#script = spawn(program, args, { stdio: ["pipe", "pipe", "ignore"], windowsHide: true });
    const { stdin, stdout } = this.#script;
    this.#script.on("error", (error) => console.warn("[Desktop] no icon for the tray:", error));
    // It has ended by itself: the application goes on without its icon.
    stdin?.on("error", () => undefined);
    if (stdout)
      createInterface({ input: stdout }).on("line", (id) =>
        this.#items[Number(id)]?.click?.({ window: null, byAccelerator: false }),
      );
    this.#script.unref();
  }

  setTooltip(text: string): void {
    this.#tooltip = text;
  }

  setMenu(template: readonly MenuItem[]): void {
    this.#items = template;
    const items = template.map(({ type, label = "", enabled = true, accelerator }, id) => {
      if (type === "separator") return { id };
      const keys = accelerator && ` (${chordLabel(parseAccelerator(accelerator, os), os)})`;
      return { id, label: label + (keys ?? ""), enabled };
    });
    this.#script.stdin?.write(`${asciiJson({ tooltip: this.#tooltip, items })}\n`);
  }

  destroy(): void {
    this.#script.stdin?.end();
  }
}

/** Systems differ in how they read other letters. */
function asciiJson(value: unknown): string {
  return JSON.stringify(value).replace(
    /[^\x20-\x7e]/g,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}
