/*
 * Builds small packages in memory, opens them through `OfficePackage` and checks names, counts,
 * limits and failures from outside. Most cases go through `open`, which lays a case's own limits
 * over the default policy and inflates nothing ahead. `renameEntry` and `understated` patch the
 * bytes of a finished archive to get files that a ZIP writer wouldn't produce. The last test
 * compares both ways of opening, so a change in one that the other lacks shows there.
 */
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { zipSync } from "fflate";
import { expect, test } from "vitest";
import { OfficePackage } from "./office-package.ts";
import { relationships, zipParts } from "./zip-parts.fixture.ts";

const open = (bytes: Uint8Array, limits = {}) =>
  new OfficePackage(bytes, { ...defaultResourcePolicy, ...limits });

/** The name of one entry, changed in the finished file without moving anything. */
function renameEntry(bytes: Uint8Array, from: string, to: string): Uint8Array {
  // Latin-1 turns each byte into one character and back, so binary data survives. Both names need
  // the same length, or the offsets in the directory no longer fit.
  const text = Buffer.from(bytes).toString("latin1").replaceAll(from, to);
  return new Uint8Array(Buffer.from(text, "latin1"));
}

test("finds targets from the part, from the root and in other letter case", () => {
  const file = open(
    zipParts({
      "ppt/slides/slide1.xml": "<a/>",
      "ppt/slides/_rels/slide1.xml.rels": relationships(
        "up image ../media/Image1.PNG",
        "root image /ppt/media/image1.png",
        "escaped image ../media/image%202.png",
        "outside hyperlink https://example.com/a",
        "missing image ../media/none.png",
        "above image ../../../../etc/passwd",
      ),
      "ppt/media/image1.png": "1",
      "ppt/media/image 2.png": "2",
    }),
  );
  // "above" climbs four levels from a folder two deep, so `resolveTarget` gives up and neither
  // part nor address is kept.
  expect(file.relationshipsOf("ppt/slides/slide1.xml").all).toEqual([
    { id: "up", kind: "image", part: "ppt/media/image1.png" },
    { id: "root", kind: "image", part: "ppt/media/image1.png" },
    { id: "escaped", kind: "image", part: "ppt/media/image 2.png" },
    { id: "outside", kind: "hyperlink", external: "https://example.com/a" },
    { id: "missing", kind: "image" },
    { id: "above", kind: "image" },
  ]);
});

test("counts the last of two entries with one name", () => {
  const bytes = renameEntry(
    zipParts({ "one.txt": "first", "two.txt": "last" }),
    "two.txt",
    "one.txt",
  );
  expect(new TextDecoder().decode(open(bytes).read("one.txt"))).toBe("last");
});

test("takes entries by any way of writing their names, and none that leads out", () => {
  const names = ["\\a\\b.xml", "/c.xml", "c:/d.xml", "a/../../e.xml", "..\\f.xml"];
  const parts = Object.fromEntries(names.map((name) => [name, "<a/>"]));
  // The first name is the content types part, without which the constructor would throw.
  const [, ...found] = open(zipParts(parts)).partNames;
  expect(found).toEqual(["a/b.xml", "c.xml"]);
});

test("counts distinct bytes once, and those of an operation each time", () => {
  const file = open(zipParts({ a: "x".repeat(1000) }));
  file.beginOperation();
  file.read("a");
  file.read("a");
  const { distinctInflatedBytes, operationInflatedBytes } = file.usage;
  expect(operationInflatedBytes).toBe(2000);
  // The content types, read by the constructor, count here too, so the sum lies somewhat above
  // 1000.
  expect(distinctInflatedBytes).toBeLessThan(2000);
});

const bomb = zipParts({ bomb: new Uint8Array(20_000_000) });
/** The sizes that the directory declares, made small. */
function understated(bytes: Uint8Array): Uint8Array {
  const copy = bytes.slice();
  const view = new DataView(copy.buffer);
  // The bound keeps the four bytes written at `at + 24` within the array.
  for (let at = 0; at + 28 < copy.length; at++) {
    if (view.getUint32(at, true) === 0x02014b50) view.setUint32(at + 24, 10, true);
  }
  return copy;
}

// The understated bomb declares 10 bytes and so passes the first check; only counting while it
// inflates stops it.
test.each([
  ["declared", bomb, { maxArchiveEntryBytes: 1_000_000 }, "declared-inflated-bytes 20000000"],
  ["hidden", understated(bomb), { maxArchiveEntryBytes: 1_000_000 }, "actual-inflated-bytes"],
  ["in total", bomb, { maxTotalInflatedBytes: 1_000_000 }, "archive:distinct-inflated-bytes"],
])("stops at a limit that is passed: %s", (_name, bytes, limits, message) => {
  expect(() => open(bytes, limits).read("bomb")).toThrow(message);
});

const good = zipParts({ "a.xml": "<a/>" });
test.each([
  ["an empty file", new Uint8Array()],
  ["text", new TextEncoder().encode("x".repeat(100))],
  ["a file that was cut off", good.subarray(0, good.length - 30)],
  ["a file without its beginning", good.subarray(40)],
  ["another kind of ZIP file", zipSync({ "a.txt": new Uint8Array(3) })],
])("refuses %s as no package", (_name, bytes) => {
  expect(() => open(bytes)).toThrow(expect.objectContaining({ name: "NotOoxmlError" }));
});

test("reads markup that was inflated ahead as it reads any other, and meets the same faults", async () => {
  const parts = {
    "a.xml": `<a>${"x".repeat(100_000)}</a>`,
    "b.xml": "<b>damaged</b>",
    "c.txt": "c",
  };
  const bytes = zipParts(parts);
  // The first match is in the entry's own header, ahead of its data; the directory repeats the
  // name at the end.
  const at = Buffer.from(bytes).indexOf("b.xml") + "b.xml".length;
  bytes.fill(255, at, at + 4);
  // "a.xml" is read twice because the first reading uses up what was inflated ahead, and the
  // second inflates again.
  const read = (file: OfficePackage) =>
    ["a.xml", "a.xml", "b.xml", "c.txt"].map((name) => {
      try {
        return new TextDecoder().decode(file.read(name));
      } catch (error) {
        return String(error);
      }
    });
  // "a.xml" has 100,007 bytes, so it breaks either limit of 50,000.
  for (const limits of [{}, { maxArchiveEntryBytes: 50_000 }, { maxTotalInflatedBytes: 50_000 }]) {
    const plain = open(bytes, limits);
    const ahead = await OfficePackage.open(bytes, { ...defaultResourcePolicy, ...limits });
    expect(read(ahead)).toEqual(read(plain));
    // Inflating ahead counts nothing by itself; bytes enter the usage when they are read.
    expect(ahead.usage).toEqual(plain.usage);
  }
});
