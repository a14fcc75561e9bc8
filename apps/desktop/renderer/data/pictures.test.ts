/*
 * Pins down how pictures are chosen and addressed, which hosts count as own, and how a computer's
 * platform is labelled. Most cases are tables of input and expected output that call pure
 * functions. The own host is the exception: it is state shared by the module, which toMediaUrl
 * reads too, so it is reset after each test.
 */
import { APP_ORIGIN } from "@orvane/protocol/origins";
import { afterEach, expect, test } from "vitest";
import { avatarImageSrc, builtinAvatarColor, generatedAvatar, nameHue } from "./avatar-image.ts";
import { platformLabel } from "./computer-platform.ts";
import { sizedImageUrl, toMediaUrl } from "./media-url.ts";
import { isOwnHost, setWebOrigin } from "./web-origin.ts";

// Without this, a host set by one test would decide which addresses later ones treat as own.
afterEach(() => setWebOrigin());

test.each([
  ["abc", "square-blue"],
  [" Vave ", "tee-pink"],
  ["orvane", "corner-yellow"],
])("%j always has the same face", (name, picture) => {
  expect(generatedAvatar(name).src).toBe(`/avatars/orvane/${picture}.svg`);
});

test("A picture comes from what was chosen, else from the name", () => {
  expect(nameHue("abc")).toBe(251);
  expect(avatarImageSrc({ kind: "emoji", value: "🚀", color: null }, "abc")).toBeNull();
  expect(avatarImageSrc(null, " ")).toBeNull();
  expect(builtinAvatarColor("/avatars/roles/engineer.svg")).toBe("#5CD1EE");
  expect(builtinAvatarColor("/avatars/roles/constructor.svg")).toBeNull();
});

// The smallest known size that covers the width is taken, so 600 gives 960, while 3000 exceeds
// them all and gets 2048. Addresses without a resizable extension, with a size already, or from
// elsewhere stay as they are.
test.each([
  ["/api/storage/file/a/b.png", 600, "/api/app/files/a/b.png?w=960"],
  ["/api/app/files/x.JPG?name=y", 3000, "/api/app/files/x.JPG?name=y&w=2048"],
  ["/api/app/files/1?name=x%2Ey.jpeg", 112, "/api/app/files/1?name=x%2Ey.jpeg&w=480"],
  ["/api/app/files/1?name=x.gif", 480, "/api/app/files/1?name=x.gif"],
  ["/api/app/files/x.gif", 480, "/api/app/files/x.gif"],
  ["/api/app/files/x.png?w=960", 480, "/api/app/files/x.png?w=960"],
  ["https://elsewhere.example/x.png", 480, "https://elsewhere.example/x.png"],
])("%s for %i pixels", (url, width, sized) => {
  expect(sizedImageUrl(url, width)).toBe(sized);
});

// Undefined stands for an address that must come back unchanged.
test.each([
  ["https://orvane.app/api/app/files/x.png?w=1", "/_media/files/x.png?w=1"],
  ["https://elsewhere.example/api/app/files/x.png", undefined],
  ["/api/app/connectors/mail_2/avatar", "/_media/connectors/mail_2/avatar"],
  ["/api/app/connectors/Mail/avatar", undefined],
])("%s is loaded from the shell only if it is ours", (url, media) => {
  expect(toMediaUrl(url)).toBe(media ? APP_ORIGIN + media : url);
});

// The second value still parses as a data address, because URL parsing drops the leading space and
// the line break within the scheme.
test("a picture that its address holds, which nobody looks at, is no face", () => {
  for (const value of ["data:image/webp;base64,UklGRg==", " DA\nTA:,UklGRg=="])
    expect(avatarImageSrc({ kind: "image", value, color: null })).toBe("");
});

test("Own hosts follow the account's service", () => {
  setWebOrigin("https://team.example:8443/app");
  expect(isOwnHost("team.example:8443")).toBe(true);
  expect(isOwnHost("orvane.app")).toBe(false);
  // A bare host is no valid URL, and the default host is expected to be own again.
  setWebOrigin("team.example");
  expect(isOwnHost("orvane.app")).toBe(true);
});

test.each([
  ["darwin", "arm64", "macOS · Apple silicon"],
  ["linux", "", "Linux"],
  ["win32", "AMD64", "Windows · x86-64"],
  ["", "", null],
])("%s on %s", (os, architecture, label) => {
  const labels = { appleSilicon: "Apple silicon", intel: "Intel" };
  expect(platformLabel(os, architecture, labels)).toBe(label);
});
