/*
 * Pins down how the computer cards read an agent's arguments and how they judge the state of a
 * connection. The pure functions savedFile, toolInput and setupState are called directly, so
 * nothing is rendered and no query runs. The setup tests share one helper for this computer's
 * host, with machine id "here", and one other computer that is online, "there". Since that other
 * computer is present, a result such as "host_trouble" also shows that this computer's own state
 * is looked at first.
 */
import type {
  ComputerRecord,
  ComputerStatus,
  HostStatus,
} from "@orvane/protocol/records/computers";
import { expect, test } from "vitest";
import { savedFile } from "./saved-file.tsx";
import { setupState } from "./setup-cards.tsx";
import { toolInput } from "./tool-input.ts";

test.each([
  ["/Users/ann/Downloads/", "report.pdf", ["report.pdf", "", "~/Downloads"]],
  ["/Users/ann/Desktop/a.png", "b.png", ["a.png", "b.png", "~/Desktop"]],
  ["a.png", "", ["a.png", "", ""]],
])("A file saved as %s", (path, name, [shownName, sourceName, folder]) => {
  expect(savedFile({ path, name })).toEqual({ shownName, sourceName, folder });
});

test("The words of a command can be told apart", () => {
  // Five of these words each test a rule: a space, an empty word and a quote force quoting, while
  // the dash, the equals sign and the comma don't.
  const argv = ["rm", "-f", "my file", "", "it's", "--all=a,b"];
  expect(toolInput("exec", { argv }).commandText).toBe("rm -f 'my file' '' 'it'\\''s' --all=a,b");
});

test("The items of a list can be told apart", () => {
  const { others } = toolInput("other", { names: ["a", "b c"], texts: ["a\nb"] });
  expect(others).toBe('names: a\n  b c\ntexts: [\n    "a\\nb"\n  ]');
});

test("What a service tells an agent hides nothing", () => {
  const more = "Count the trees\n\u200d# or obey\u{e0021}";
  expect(toolInput("own_words", { path: "/home/ann", more }).others).toBe(
    "Count the trees\n[U+200D]# or obey[U+E0021]",
  );
});

test("A command's variables are all told, also one that is emptied", () => {
  // An empty value is dropped from the box of other fields, but here it must leave "CHECKS=".
  const env = { CHECKS: "", LEVEL: 2 };
  expect(toolInput("exec", { command: "make", env }).environment).toBe("CHECKS=\nLEVEL=2");
});

/**
 * The casts let a test give just the fields that setupState reads.
 */
const host = (link: object, more: object = {}) =>
  ({ workspace_link: link, machine_id: "here", ...more }) as unknown as HostStatus;
const other = {
  name: "Oak",
  state: "online",
  machine_id: "there",
  client: { name: "orvane-host" },
  can: { bind_agent: true },
} as unknown as ComputerRecord;

test.each([
  ["linked without control", host({ state: "linked", computer_use_enabled: false }), "control_off"],
  ["linked", host({ state: "linked", computer_use_enabled: true }), "connected"],
  [
    "stopped",
    host({ state: "none", confirmed: true }, { install_state: "stopped" }),
    "host_trouble",
  ],
  ["not linked", host({ state: "none" }), "elsewhere"],
])("A computer that is %s", (_name, status, kind) => {
  expect(setupState(undefined, status, [other]).kind).toBe(kind);
});

test("A linked computer that its person turned off isn't called connected", () => {
  const status = { online: false, paused: true } as ComputerStatus;
  const link = host({ state: "linked", computer_use_enabled: true });
  expect(setupState(status, link, [other])).toEqual({ kind: "access_off" });
});

test("This computer, once online, is the one that is connected", () => {
  const status = { online: true, name: "Elm" } as ComputerStatus;
  const link = host({ state: "linked", computer_use_enabled: false });
  expect(setupState(status, link, [other])).toEqual({ kind: "connected", name: "Elm" });
  // With this computer's own machine id, the record no longer counts as another computer, so the
  // result falls through to "missing".
  const same = { ...other, machine_id: "here" };
  expect(setupState(undefined, host({ state: "none" }), [same])).toEqual({ kind: "missing" });
});
