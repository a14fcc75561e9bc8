import { afterEach, expect, test, vi } from "vitest";
import { regionalFormat } from "./system.ts";

afterEach(() => vi.unstubAllEnvs());

test.runIf(process.platform === "linux").each([
  [{ LANG: "en_US.UTF-8", LC_TIME: "en_GB.UTF-8" }, "en-GB"],
  [{ LANG: "en_US.UTF-8", LC_TIME: "en_GB", LC_ALL: "de_DE@euro" }, "de-DE"],
  [{ LANG: "es_ES.UTF-8" }, "es-ES"],
  [{ LANG: "C.UTF-8" }, undefined],
])("a system with %j writes dates as in %s", (set, expected) => {
  const others = { LC_ALL: "", LC_TIME: "", LC_NUMERIC: "", LANG: "" };
  for (const [name, value] of Object.entries({ ...others, ...set })) vi.stubEnv(name, value);
  expect(regionalFormat()).toBe(expected);
});
