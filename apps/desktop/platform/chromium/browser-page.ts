// Some of the browser's settings change while it runs only from its own pages. Nobody
// sees the one that is opened for that.

import type { DevToolsConnection } from "./devtools.ts";

const LOAD_MS = 100;
const LOAD_TRIES = 50;

/** Tries until the page knows what the expression, a promise, asks for. */
export async function askBrowserPage(
  connection: DevToolsConnection,
  url: string,
  expression: string,
): Promise<void> {
  const { browser } = connection;
  const { targetId } = await browser.call("Target.createTarget", {
    url,
    newWindow: true,
    windowState: "minimized",
  });
  try {
    const { sessionId } = await browser.call("Target.attachToTarget", { targetId, flatten: true });
    const page = connection.session(sessionId);
    for (let attempt = 1; ; attempt += 1) {
      const question = { expression, awaitPromise: true };
      const { exceptionDetails: thrown } = await page.call("Runtime.evaluate", question);
      if (!thrown) return;
      if (attempt === LOAD_TRIES)
        throw new Error(`${url}: ${thrown.exception?.description ?? thrown.text}`);
      await new Promise((resolve) => setTimeout(resolve, LOAD_MS));
    }
  } finally {
    browser.tell("Target.closeTarget", { targetId });
  }
}
