/*
 * Runs the axe-core accessibility checks on each screen that walk visits, and in the view where a
 * file is open. Findings are gathered over the whole walk and compared once at the end, so one run
 * names them all.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { AxeResults } from "axe-core";
import { expect, test } from "vitest";
import { walk } from "./look.ts";
import { startSignedIn } from "./sign-in.ts";

/**
 * Taken as source text, because it is evaluated inside the page. The indirect eval runs it in the
 * global scope, and a page that already has axe skips it.
 */
const axe = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8");
/** Frames are looked at by themselves. */
const inspect = `(globalThis.axe || (0, eval)(${JSON.stringify(axe)}), axe.run({ iframes: false }))`;

test("no screen keeps anybody out, nor does an open file", async () => {
  const app = await startSignedIn();
  const found: string[] = [];
  try {
    await walk(app, async ({ name, readyMs = 300 }) => {
      const hasView = ["slides", "document", "sheet", "model"].includes(name);
      if (hasView) await app.until("document.querySelector('canvas')", "view");
      await new Promise((resolve) => setTimeout(resolve, readyMs));
      // Window 0 is the workbench. A screen with a file is inspected a second time within "view",
      // which the first pass doesn't enter.
      for (const window of hasView ? ([0, "view"] as const) : [0]) {
        const { violations } = await app.evaluate<AxeResults>(inspect, window);
        for (const { id, nodes } of violations)
          for (const { target, failureSummary } of nodes)
            found.push(`${name} ${window}: ${id} ${target} ${failureSummary?.split("\n")[1]}`);
      }
    });
  } finally {
    await app.discard();
  }
  expect(found).toEqual([]);
}, 600_000);
