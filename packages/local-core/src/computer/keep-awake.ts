// Keeps the computer awake while it is plugged in, for those who reach it from elsewhere. A
// program of the system does that for as long as it runs, and it ends with us.

import { type ChildProcess, spawn } from "node:child_process";
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { findCommand } from "@orvane/agent-host";
import type { CoreBase } from "../core-base.ts";

const LOOK_MS = 60_000;
const SUPPLIES = "/sys/class/power_supply";

interface Keeper {
  readonly command: string;
  readonly args: readonly string[];
  /** Keeps it awake for no time: whoever can't even do that has no system to speak to. */
  readonly trial?: readonly string[];
  /** Looks at the power supply by itself. */
  readonly minds?: true;
}

const inhibit = ["--what=sleep:idle", "--who=Orvane", "--why=Reached from elsewhere"];
const keepers: { readonly [Platform in NodeJS.Platform]?: Keeper } = {
  darwin: { command: "caffeinate", args: ["-s", "-w", String(process.pid)], minds: true },
  // What it runs ends when our side of its input closes, even if we are killed.
  linux: {
    command: "systemd-inhibit",
    args: [...inhibit, "cat"],
    trial: [...inhibit, "true"],
  },
};

export class KeepAwake {
  #child: ChildProcess | undefined;
  #timer: NodeJS.Timeout | undefined;
  #isRefused = false;
  readonly #keeper = keepers[process.platform];
  readonly #path: string | undefined;

  readonly #core: CoreBase;

  constructor(
    core: CoreBase,
    environment: Readonly<Record<string, string>> = { PATH: process.env.PATH ?? "" },
  ) {
    this.#core = core;
    this.#path = this.#keeper && findCommand(environment, this.#keeper.command);
  }

  /** Null where it can't be done. */
  get isOn(): boolean | null {
    if (this.#path === undefined || this.#isRefused) return null;
    return this.#core.state("keep_awake") === "1";
  }

  start(): void {
    this.follow();
    if (this.isOn === false && this.#keeper?.trial) this.#run(this.#keeper.trial);
  }

  set(isOn: boolean): void {
    this.#core.setState("keep_awake", isOn ? "1" : null);
  }

  /** Called after every change, and from time to time for the sake of the power supply. */
  follow(): void {
    clearTimeout(this.#timer);
    const isWanted = this.isOn === true && (this.#keeper?.minds === true || isPluggedIn());
    if (isWanted && !this.#child) this.#begin();
    if (!isWanted) this.#end();
    if (this.isOn) this.#timer = setTimeout(() => this.follow(), LOOK_MS).unref();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#end();
  }

  #begin(): void {
    const child = this.#run(this.#keeper?.args ?? []);
    this.#child = child;
    const ended = () => {
      if (this.#child === child) this.#child = undefined;
    };
    child.on("error", ended);
    child.on("exit", ended);
  }

  #run(args: readonly string[]): ChildProcess {
    const child = spawn(this.#path ?? "", args, { stdio: ["pipe", "ignore", "ignore"] });
    child.on("error", () => {
      this.#isRefused = true;
    });
    child.on("exit", (code) => {
      if (code) this.#isRefused = true;
    });
    return child;
  }

  #end(): void {
    this.#child?.stdin?.end();
    this.#child?.kill();
    this.#child = undefined;
  }
}

/** A computer without a battery always is. */
export function isPluggedIn(folder = SUPPLIES): boolean {
  const read = (supply: string, fact: string) => {
    try {
      return readFileSync(join(folder, supply, fact), "utf8").trim();
    } catch {
      return "";
    }
  };
  let supplies: string[] = [];
  try {
    supplies = readdirSync(folder);
  } catch {
    // There is nothing to tell.
  }
  const mains = supplies.filter((supply) => read(supply, "type") !== "Battery");
  const hasBattery = mains.length < supplies.length;
  return !hasBattery || mains.some((supply) => read(supply, "online") === "1");
}
