/*
 * Checks the helpers that build shell commands, judge host versions and order or name agent
 * programs. Accepted addresses and codes are compared with the exact command text, while refused
 * ones must throw before a command exists. The install, pairing and skill helpers are run on the
 * same addresses, so they have to agree on one origin.
 */
import { expect, test } from "vitest";
import { displayVersion, readyAgentsFirst, uniqueName } from "./agent-programs.ts";
import {
  hostInstallCommand,
  hostPairingInstallCommand,
  hostSkillUrl,
  hostStartCommand,
  safeCommandOrigin,
} from "./host-commands.ts";
import { computerUpdateAction, isHostVersionOutdated } from "./host-version.ts";

/**
 * Nine repeats of five characters make 45, cut to the 43 that the pattern wants after the prefix.
 * The mix covers both letter cases, a digit, the underscore and the hyphen.
 */
const code = `fr_${"aZ0_-".repeat(9).slice(0, 43)}`;
const script = "/api/scripts/orvane-host/install.sh";

// Port 443 is the default for https, so the origin drops it, while 8443 stays. Paths vanish too.
test.each([
  ["https://orvane.app:443/w/1", "https://orvane.app"],
  ["https://my-own.example:8443/", "https://my-own.example:8443"],
  ["https://[2001:db8::1]:8443", "https://[2001:db8::1]:8443"],
  ["http://localhost:3000", "http://localhost:3000"],
])("The command for %s names the service alone", (url, origin) => {
  expect(hostInstallCommand(url)).toBe(`curl -fsSL "${origin}${script}" | sh`);
  const pairing = hostPairingInstallCommand(url, code);
  expect(pairing).toBe(`curl -fsSL "${origin}${script}?code=${code}" | sh`);
  expect(hostSkillUrl(pairing, "https://other.example")).toMatch(`${origin}/api/skills/`);
});

// The last three fail by other means than shell characters: "localhost.example" only begins like
// the permitted host, and file and javascript addresses have the origin "null".
test.each([
  "https://$(id).example",
  "https://`id`.example",
  "https://a;id.example",
  'https://a"&&id.example',
  "https://a'b.example",
  "http://orvane.app",
  "http://localhost.example",
  "file:///etc/passwd",
  "javascript:alert(1)",
])("The address %s never gets into a shell", (url) => {
  expect(() => hostInstallCommand(url)).toThrow();
  expect(() => hostPairingInstallCommand(url, code)).toThrow();
  expect(safeCommandOrigin(url)).toBe("");
});

// In turn: a broken prefix, one character too many, a trailing line break, another prefix, and a
// character outside the permitted set.
test.each([code.slice(1), `${code}a`, `${code}\n`, `xx_${code.slice(3)}`, `${code.slice(0, -1)}$`])(
  "The pairing code %j never gets into a shell",
  (wrong) => {
    expect(() => hostPairingInstallCommand("https://orvane.app", wrong)).toThrow(
      "invalid local Runtime pairing code",
    );
  },
);

test("A computer is started by the program that links it", () => {
  expect(hostStartCommand({ name: "orvane-desktop", dev: false })).toBe(hostStartCommand());
  expect(hostStartCommand({ name: "orvane-host", dev: true })).toMatch("/.orvane-dev/host/bin/");
  expect(hostSkillUrl(hostStartCommand(), "https://orvane.app")).toMatch("https://orvane.app/api");
});

// Missing parts count as 0, so "0.4" falls below 0.4.16, while a fourth part is never compared.
// "16-beta" is read as 16, but "v0" is no number and makes the version outdated.
test.each([
  ["0.4.16", false],
  ["0.4.15", true],
  ["0.5", false],
  ["0.4", true],
  ["0.4.16.1", false],
  ["0.4.16-beta", false],
  ["v0.5.0", true],
  ["vyn 0.1.0", false],
  ["", true],
])("Whether host version %j is outdated: %s", (version, outdated) => {
  expect(isHostVersionOutdated(version, [0, 4, 16])).toBe(outdated);
  expect(computerUpdateAction("online", outdated)).toBe(outdated ? "upgrade" : null);
});

test("Programs are listed, named and numbered as people expect", () => {
  const programs = [false, true, false, true].map((ready, id) => ({ id, ready }));
  expect(readyAgentsFirst(programs).map(({ id }) => id)).toEqual([1, 3, 0, 2]);
  expect(["codex 2.1.3 (build 5)", "1.0.0-beta.2+5", " 17 ", " "].map(displayVersion)).toEqual([
    "v2.1.3",
    "v1.0.0-beta.2",
    "17",
    undefined,
  ]);
  expect(uniqueName("Scout", new Set(["scout", "scout 2"]))).toBe("Scout 3");
  // The wide "Ｓ" counts as a plain "s" when names are compared, yet the name keeps the form in
  // which it was typed.
  expect(uniqueName("Ｓcout", new Set(["scout"]))).toBe("Ｓcout 2");
});
