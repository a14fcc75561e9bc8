// Questions to the person. A message shows in a window of ours.

import { spawnSync } from "node:child_process";
import { randomUUID } from "node:crypto";
import { constants, mkdtempSync, rmSync } from "node:fs";
import { copyFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join, resolve } from "node:path";
import { numberedName } from "@orvane/protocol/names";
import type { DesktopServices } from "../desktop/services.ts";
import type { Dialogs, HostWindow, MessageOptions, SaveOptions } from "../host.ts";
import type { OfKind, RelayReport } from "../page/relay-messages.ts";
import type { SaveDialog } from "./save-dialog.ts";
import type { ChromiumWindow } from "./window.ts";

type Answer = Awaited<ReturnType<Dialogs["message"]>>;

export class ChromiumDialogs implements Dialogs {
  #lastDialog = 0;
  readonly #open = new Map<number, (answer: Answer) => void>();

  readonly #windowFor: (wanted: HostWindow | null) => ChromiumWindow | undefined;
  readonly #saving: SaveDialog;
  readonly #headless: boolean;
  readonly #executable: string;
  /** Absent where only the browser can ask. */
  readonly #choosePlace: DesktopServices["choosePlace"];
  /** Where the person put a file last. */
  #lastFolder: string;

  constructor(
    windowFor: (wanted: HostWindow | null) => ChromiumWindow | undefined,
    saving: SaveDialog,
    headless: boolean,
    executable: string,
    choosePlace: DesktopServices["choosePlace"],
    downloads: string,
  ) {
    this.#windowFor = windowFor;
    this.#saving = saving;
    this.#headless = headless;
    this.#executable = executable;
    this.#choosePlace = choosePlace;
    this.#lastFolder = downloads;
  }

  message(wanted: HostWindow | null, options: MessageOptions): Promise<Answer> {
    const { buttons, checkbox } = options;
    const unanswered = { button: buttons.length - 1, checked: checkbox?.checked ?? false };
    const window = this.#windowFor(wanted);
    this.#lastDialog += 1;
    const dialog = this.#lastDialog;
    return new Promise((answer) => {
      this.#open.set(dialog, answer);
      const cancel = () => this.answered({ dialog, ...unanswered });
      if (!window?.page.relays.order({ kind: "dialog", dialog, options })) {
        cancel();
        return;
      }
      // A window that opens anew, as that of somebody who has left may, would lose the question.
      window.page.focus();
      window.page.onNewDocument(cancel);
      window.onClosed(cancel);
    });
  }

  answered({ dialog, ...answer }: Omit<OfKind<RelayReport, "dialogAnswered">, "kind">): void {
    this.#open.get(dialog)?.({ button: answer.button, checked: answer.checked });
    this.#open.delete(dialog);
  }

  /** Nobody can be asked without a display. */
  async save(wanted: HostWindow | null, options: SaveOptions): Promise<string | null> {
    const window = this.#windowFor(wanted);
    if (!window || this.#headless) return null;
    let place: string | null | undefined;
    try {
      place = await this.#choosePlace?.({
        ...options,
        defaultPath: resolve(this.#lastFolder, options.defaultPath),
      });
    } catch (error) {
      console.warn("[Windows] the desktop asks for no place, so the browser does:", error);
    }
    const isAsked = place !== undefined || !this.#choosePlace;
    if (place === undefined) place = await this.#saving.choosePlace(options);
    if (place === null) return null;
    // On Linux, the browser's dialog lets people choose a name that is taken, and says nothing.
    place = await putFile(options.content, place, isAsked);
    this.#lastFolder = dirname(place);
    return place;
  }

  errorBox(title: string, body: string): void {
    console.error(`${title}\n${body}`);
    for (const [command, ...args] of errorCommands(title, body)) {
      if (command && !spawnSync(command, args, { stdio: "ignore" }).error) return;
    }
    if (process.platform === "linux" && !this.#headless) this.#errorPage(title, body);
  }

  /** A system without dialogs of its own still has the browser. */
  #errorPage(title: string, body: string): void {
    const [heading, text] = [title, body].map((words) =>
      words.replace(/[&<]/g, (sign) => `&#${sign.charCodeAt(0)};`),
    );
    const page = `<title>${heading}</title><body style="font:15px sans-serif;margin:32px"><h3>${heading}</h3>${text}`;
    const profile = mkdtempSync(join(tmpdir(), "orvane-error-"));
    const asRoot = process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [];
    const address = `--app=data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
    const window = ["--no-first-run", "--window-size=520,240", `--user-data-dir=${profile}`];
    spawnSync(this.#executable, [...asRoot, ...window, address], { stdio: "ignore" });
    rmSync(profile, { recursive: true, force: true });
  }
}

/**
 * The person sees there that it is coming, and what stood there stays until it is whole. Gives
 * the path: without the right to replace a file, the next free name is taken.
 */
async function putFile(
  content: SaveOptions["content"],
  place: string,
  mayReplace: boolean,
): Promise<string> {
  const unfinished = await takeName(`${place}.part`).catch(() =>
    // The person's name for it may be as long as names can be.
    takeName(join(dirname(place), `${randomUUID()}.part`)),
  );
  try {
    const whole = await content;
    // Whoever shares the folder may have put a link there meanwhile.
    await rm(unfinished, { force: true });
    await copyFile(whole, unfinished, constants.COPYFILE_EXCL);
    const path = mayReplace ? place : await takeName(place);
    await rename(unfinished, path);
    return path;
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
}

/** An empty file takes the next free name. Gives the path. */
async function takeName(path: string): Promise<string> {
  for (let number = 0; ; number += 1) {
    const free = join(dirname(path), numberedName(basename(path), number));
    try {
      await writeFile(free, "", { flag: "wx" });
      return free;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

/** The texts are arguments, never part of a script. */
function errorCommands(title: string, body: string): string[][] {
  switch (process.platform) {
    case "darwin": {
      const script = "on run {title, body}\ndisplay alert title message body as critical\nend run";
      return [["osascript", "-e", script, title, body]];
    }
    case "win32":
      return [["msg", "*", `${title}\n\n${body}`]];
    default:
      if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return [];
      return [
        ["zenity", "--error", "--no-markup", `--title=${title}`, `--text=${body}`],
        ["kdialog", "--title", title, "--error", body],
      ];
  }
}
