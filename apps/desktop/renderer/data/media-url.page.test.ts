/*
 * Checks that preloadImages resolves even when no address can be parsed.
 */
import { expect, test } from "vitest";
import { preloadImages } from "./media-url.ts";

test("a colleague's picture whose address is none holds nobody up", async () => {
  await expect(preloadImages(["https://[", ""])).resolves.toBeUndefined();
});
