// `node scripts/idle.mjs`: how often the application wakes the processor while nobody touches it,
// and how long it works then, in each second: with each kind of file open, beside Chromium alone.

import { build } from "./build.mjs";
import { ensureChromium } from "./chromium.mjs";
import { ensurePackages } from "./packages.mjs";
import "./typescript.mjs";

ensurePackages();
ensureChromium();
await build();
const { compareIdle } = await import("../apps/desktop/e2e/idle.ts");
const [seconds = "10"] = process.argv.slice(2);
for await (const [place, { wakeUps, workMs }] of compareIdle(Number(seconds)))
  console.log(
    `${wakeUps.toFixed().padStart(5)} times ${workMs.toFixed(1).padStart(6)} ms  ${place}`,
  );
