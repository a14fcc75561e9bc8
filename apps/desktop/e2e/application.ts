// The built application, started without a display in a folder of its own, with a
// handle on its pages.

import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { findChromium } from "../../../scripts/chromium.mjs";
import type { TestAnswer, TestRequest } from "../platform/chromium/test-channel.ts";

const main = fileURLToPath(new URL("../dist/shell/main.js", import.meta.url));

export interface WindowFacts {
  readonly id: number;
  readonly url: string;
  readonly isFocused: boolean;
  readonly isVisible: boolean;
  readonly bounds: { x: number; y: number; width: number; height: number };
}

/** So long a page looks out by itself. It may be gone in the next moment, and another one there. */
const LOOK_MS = 500;

type TestWindow = NonNullable<TestRequest["window"]>;

export interface StartOptions {
  /** Data of an earlier run. */
  readonly dataDir?: string;
  readonly args?: readonly string[];
  readonly env?: Readonly<Record<string, string>>;
}

export class Application {
  #lastId = 0;
  readonly #waiting = new Map<number, (answer: TestAnswer) => void>();
  readonly output: string[] = [];

  readonly child: ChildProcess;
  readonly dataDir: string;

  private constructor(child: ChildProcess, dataDir: string) {
    this.child = child;
    this.dataDir = dataDir;
    child.on("message", (answer: TestAnswer) => {
      this.#waiting.get(answer.id)?.(answer);
      this.#waiting.delete(answer.id);
    });
    child.once("exit", () => {
      for (const [id, answer] of this.#waiting) answer({ id, error: "The application has ended" });
      this.#waiting.clear();
    });
    for (const stream of [child.stdout, child.stderr]) {
      stream?.on("data", (text: Buffer) => this.output.push(String(text)));
    }
  }

  static start({ dataDir, args = [], env }: StartOptions = {}): Application {
    const folder = dataDir ?? mkdtempSync(join(tmpdir(), "orvane-e2e-"));
    const child = fork(main, args, {
      silent: true,
      // Not what the test runner's own process was started with.
      execArgv: [],
      env: {
        PATH: process.env.PATH,
        HOME: folder,
        LANG: "en_US.UTF-8",
        TZ: process.env.TZ,
        XDG_CONFIG_HOME: folder,
        ORVANE_CHROMIUM: findChromium(),
        // Fonts that a machine lacks can be lent to one run.
        FONTCONFIG_FILE: process.env.FONTCONFIG_FILE,
        ...env,
      },
    });
    return new Application(child, folder);
  }

  #ask(request: Omit<TestRequest, "id">): Promise<unknown> {
    this.#lastId += 1;
    const id = this.#lastId;
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, ({ value, error }) =>
        error ? reject(new Error(error)) : resolve(value),
      );
      this.child.send({ id, ...request }, (failure) => failure && reject(failure));
    });
  }

  windows(): Promise<WindowFacts[]> {
    return this.#ask({}) as Promise<WindowFacts[]>;
  }

  protocol(
    method: string,
    params?: Readonly<Record<string, unknown>>,
    window: TestWindow = 0,
  ): Promise<unknown> {
    return this.#ask({ window, method, ...(params && { params }) });
  }

  /** A key, or a letter with modifiers, in the first window. */
  async press(key: string, modifiers = 0): Promise<void> {
    const code = key.length === 1 ? `Key${key.toUpperCase()}` : key;
    for (const type of ["rawKeyDown", "keyUp"])
      await this.protocol("Input.dispatchKeyEvent", { type, key, code, modifiers });
  }

  /** The value of an expression in a page; promises are waited for. */
  async evaluate<T>(expression: string, window: TestWindow = 0): Promise<T> {
    const params = { expression, awaitPromise: true, returnByValue: true, userGesture: true };
    const answer = (await this.protocol("Runtime.evaluate", params, window)) as {
      result: { value: T };
      exceptionDetails?: { text: string; exception?: { description?: string } };
    };
    const { exceptionDetails: thrown } = answer;
    if (thrown) throw new Error(thrown.exception?.description ?? thrown.text);
    return answer.result.value;
  }

  /**
   * Tries until the expression holds, for things that take their time. The page itself looks out:
   * some of them pass within seconds, in which a busy machine may bring no question here and back.
   */
  async until(expression: string, window: TestWindow = 0, timeoutMs = 60_000): Promise<void> {
    const end = Date.now() + timeoutMs;
    const look = `(async (holds) => {
      for (const latest = performance.now() + ${LOOK_MS}; ; ) {
        if (await holds().catch(() => false)) return true;
        if (performance.now() > latest) return false;
        await new Promise((resolve) => setTimeout(resolve, 20));
      }
    })(async () => (${expression}))`;
    while (!(await this.evaluate(look, window).catch(() => false))) {
      if (Date.now() > end)
        throw new Error(`Never came true: ${expression}\n${this.output.join("")}`);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  }

  async screenshot(path: string, window = 0): Promise<void> {
    const { data } = (await this.protocol("Page.captureScreenshot", { format: "png" }, window)) as {
      data: string;
    };
    writeFileSync(path, Buffer.from(data, "base64"));
  }

  /** Waits until the application ends by itself. */
  async ended(): Promise<void> {
    if (this.child.exitCode === null && this.child.signalCode === null)
      await once(this.child, "exit");
  }

  async stop(signal: NodeJS.Signals = "SIGTERM"): Promise<void> {
    this.child.kill(signal);
    await this.ended();
  }

  /** Ends it and forgets its data. */
  async discard(): Promise<void> {
    await this.stop();
    // A browser whose application was killed writes its last files yet.
    for (let attempt = 1; existsSync(this.dataDir) && attempt <= 50; attempt += 1) {
      try {
        rmSync(this.dataDir, { recursive: true, force: true });
      } catch {
        await new Promise((resolve) => setTimeout(resolve, 100));
      }
    }
  }
}
