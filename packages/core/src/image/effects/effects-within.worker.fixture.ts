// Applies heavy effects where no further worker can be had, as in the application's pages.

import { applyEffects } from "./apply-effects.ts";
import type { EffectJob } from "./effect-job.ts";

Reflect.deleteProperty(globalThis, "Worker");

addEventListener("message", async ({ data }: MessageEvent<EffectJob>) => {
  postMessage(await applyEffects(data, 2 ** 27).catch(String));
});
