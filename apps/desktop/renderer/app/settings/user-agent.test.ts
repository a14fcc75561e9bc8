/*
 * Checks the parser against a table of the app's own user agents, those of browsers, and none at
 * all.
 */
import { expect, test } from "vitest";
import { parseUserAgent } from "./user-agent.ts";

/**
 * Shared by the browser rows. It matches no browser or platform pattern, so the rest of each
 * string decides the result.
 */
const apple = "AppleWebKit/605.1.15 (KHTML, like Gecko)";

test.each([
  ["Orvane/1.2 (macOS 14.5; arm64)", "Orvane macOS", null, false],
  ["Orvane/3.0 (iOS 17.0; iPhone15,2)", "Orvane iOS", "iPhone", true],
  ["Orvane/3.0 (Android 14; Pixel 8)", "Orvane Android", "Pixel 8", true],
  ["Orvane/1.2 (macOS 15; MacBookPro18,3)", "Orvane macOS", "Mac", false],
  ["Orvane/1.2 (Linux; ada-desk)", "Orvane", "ada-desk", false],
  [`Mozilla/5.0 (iPad; CPU OS 17_0 like Mac OS X) ${apple} Safari/604.1`, "Safari", "iOS", false],
  [`Mozilla/5.0 (Windows NT 10.0) ${apple} Chrome/1 Safari/1 Edg/1`, "Edge", "Windows", false],
  [`Mozilla/5.0 (Linux; Android 14) ${apple} Chrome/1 Mobile Safari/1`, "Chrome", "Android", true],
  [null, null, null, false],
])("The device of %j", (userAgent, browser, platform, mobile) => {
  expect(parseUserAgent(userAgent)).toEqual({ browser, platform, mobile });
});
