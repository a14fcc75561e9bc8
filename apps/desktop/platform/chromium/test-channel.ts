// End-to-end tests start a development build as their child process. Over the
// channel that only such a parent has, they reach its pages; nothing listens
// anywhere.

import type { Windows } from "../host.ts";
import { ChromiumPage } from "./page.ts";

export interface TestRequest {
  readonly id: number;
  /**
   * Which window, oldest first, or the latest view that the first one shows. Without
   * one the answer lists all windows.
   */
  readonly window?: number | "view";
  readonly method?: string;
  readonly params?: Readonly<Record<string, unknown>>;
}

export interface TestAnswer {
  readonly id: number;
  readonly value?: unknown;
  readonly error?: string;
}

export function serveTests(windows: Windows, quit: () => void): void {
  if (!process.send) return;
  const run = async ({ window, method, params }: TestRequest) => {
    if (window === undefined || !method) {
      return windows.all().map(({ page, ...state }) => ({
        id: page.id,
        url: page.url(),
        isFocused: page.isFocused(),
        bounds: state.bounds(),
        isVisible: state.isVisible(),
      }));
    }
    const page = windows.all()[window === "view" ? 0 : window]?.page;
    const asked =
      page instanceof ChromiumPage &&
      (window === "view" ? [...page.views].findLast(({ isPlaced }) => isPlaced) : page);
    if (!asked) throw new Error(`There is no window ${window}`);
    return asked.protocol(method, params);
  };
  const answer = (message: TestAnswer) => process.send?.(message);
  process.on("message", (request: TestRequest) => {
    run(request).then(
      (value) => answer({ id: request.id, value }),
      (error) => answer({ id: request.id, error: String(error) }),
    );
  });
  // Tests that were broken off leave no application behind.
  process.once("disconnect", quit);
  // The channel must not keep an application alive that has ended otherwise.
  process.channel?.unref();
}
