/*
 * Runs unlock on stored packages, workbooks and documents, and on a presentation that is put
 * together here. The opened bytes go to the reader of their format, which must find known text, so
 * a result that merely looks unprotected isn't enough. A wrong password and a missing one must end
 * in different codes. Damaged packages may fail only with coded errors.
 */
import { readFileSync } from "node:fs";
import { OoxmlError } from "@orvane/core/errors/coded-errors";
import { joinBytes } from "@orvane/core/join-bytes";
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { expect, test } from "vitest";
import { compoundFile } from "../compound/compound-file.fixture.ts";
import { CompoundFile } from "../compound/compound-file.ts";
import { DocSource } from "../doc/doc-source.ts";
import { readPasswordMark } from "../doc/password-mark.ts";
import { OfficePackage } from "../package/office-package.ts";
import { PptParts } from "../ppt/ppt-parts.ts";
import {
  deckStream,
  isPresentationProtected,
  readPlaces,
  recordAt,
  userStream,
} from "../ppt/stored-places.ts";
import { PptxSource } from "../pptx/pptx-source.ts";
import { isWorkbookProtected } from "../xls/password-record.ts";
import { XlsSource } from "../xls/xls-source.ts";
import { readSheet } from "../xlsx/workbook.fixture.ts";
import { openOlderKey } from "./older-key.ts";
import { unlock } from "./unlock.ts";

const fileOf = (name: string, ending = "docx") =>
  new Uint8Array(readFileSync(new URL(`./fixtures/${name}.${ending}`, import.meta.url)));

// The ü makes the test depend on how letters beyond ASCII become bytes. The wrong password differs
// in its last character only.
test.each(["newer", "older"])("a file of the %s kind opens with its password alone", (name) => {
  const file = fileOf(name);
  const opened = new OfficePackage(unlock(file, "grün 7"), defaultResourcePolicy);
  expect(new TextDecoder().decode(opened.read("d.xml"))).toContain("Behind the password");
  expect(() => unlock(file, "grün 8")).toThrow(
    expect.objectContaining({ code: "invalid-password" }),
  );
});

test("a file of which only the structure is protected opens without a password", () => {
  const opened = new OfficePackage(unlock(fileOf("open"), undefined), defaultResourcePolicy);
  expect(new TextDecoder().decode(opened.read("d.xml"))).toContain("Behind the password");
  // Without a password unlock tries its built-in one. These files refuse it, and the failure must
  // be told as "encrypted", not as "invalid-password".
  for (const locked of ["newer", "older"]) {
    expect(() => unlock(fileOf(locked), undefined)).toThrow(
      expect.objectContaining({ code: "encrypted" }),
    );
  }
});

test.each(["newer", "older"])("a damaged file of the %s kind ends with its reason", (name) => {
  const file = fileOf(name);
  // The first 8 bytes stay as they are. From there on, one place in every 211 bytes is damaged,
  // each time in a fresh copy.
  for (let at = 8; at < file.length; at += 211) {
    // Every fifth round, first at 430, cuts the file off there. The other rounds overwrite one
    // byte.
    const damaged = file.slice(0, at % 5 === 0 ? at : undefined);
    if (at < damaged.length) damaged[at] = 0xff;
    try {
      unlock(damaged, "grün 7");
    } catch (error) {
      // Opening may still succeed, since the damage can hit bytes that nothing reads. Only an
      // error of another class fails the test.
      expect(error).toBeInstanceOf(OoxmlError);
    }
  }
});

test.each([
  ["mixed", "grün 7", "Behind the password"],
  ["oldest", "secret7", "Hello"],
])("a workbook of the %s kind opens with its password alone", (name, password, text) => {
  const file = fileOf(name, "xls");
  expect(isWorkbookProtected(CompoundFile.open(file)!)).toBe(true);
  const opened = unlock(file, password);
  // The opened file must no longer count as protected, or its reader would meet the mark again.
  expect(isWorkbookProtected(CompoundFile.open(opened)!)).toBe(false);
  const source = new XlsSource(opened, defaultResourcePolicy);
  // Rows and frame are searched together, so the text may stand in either.
  expect(JSON.stringify([readSheet(source).rows, source.readFrame()])).toContain(text);
  const failing = (given?: string) => () => unlock(file, given);
  expect(failing("grün 8")).toThrow(expect.objectContaining({ code: "invalid-password" }));
  expect(failing()).toThrow(expect.objectContaining({ code: "encrypted" }));
});

// Locks a plain presentation by hand: its records are encrypted in place, then a lock record, a
// new list of places and a new edit are put behind them.
test("a presentation opens with its password alone", () => {
  const stored = readFileSync(new URL("../ppt/fixtures/plans.ppt", import.meta.url));
  const plain = CompoundFile.open(stored)!;
  const [deck, user] = [plain.read(deckStream)!, plain.read(userStream)!];
  const { places, documentId } = readPlaces(deck, user);
  // A key for this password, as another file has it.
  const other = CompoundFile.open(fileOf("mixed", "doc"))!;
  const { tableStream, key } = readPasswordMark(other)!;
  const info = other.read(tableStream, key)!;
  const openBlock = openOlderKey(info, "grün 7");
  // Each record is locked under its own id, header of 8 bytes included. The opener is used for
  // locking too, and changes the deck's own bytes.
  for (const [id, at] of places) {
    openBlock(id)(deck.subarray(at, at + 8 + recordAt(deck, at)!.data.length));
  }
  const numbers = (...values: readonly number[]) => new Uint8Array(Uint32Array.from(values).buffer);
  const lockId = 999;
  const lock = joinBytes([numbers(0x2f14_0000, info.length), info]);
  // The lock is listed like any other record. It begins where the old deck ends, which holds only
  // while it comes first behind the deck.
  const allPlaces = [...places, [lockId, deck.length] as const];
  // Each place takes two numbers, hence 8 bytes. The id fills the low 20 bits with a 1 above them:
  // 999 becomes 1,049,575.
  const list = numbers(
    ...[0x1772_0000, allPlaces.length * 8],
    ...allPlaces.flatMap(([id, at]) => [id | (1 << 20), at]),
  );
  // These sums repeat the order in which the parts are joined below; change one and the other must
  // follow.
  const editAt = deck.length + lock.length + list.length;
  // Ten numbers make 40 bytes: a header of 8 and the 32 that it states. The sixth points to the
  // start of the list.
  const edit = numbers(0x0ff5_0000, 32, 0, 0, 0, editAt - list.length, documentId!, 0, 0, lockId);
  // Bytes 12 to 19 of the user stream are replaced, so that it leads to the new edit.
  user.set(numbers(0xf3d1_c4df, editAt), 12);
  const file = compoundFile({
    [deckStream]: joinBytes([deck, lock, list, edit]),
    [userStream]: user,
  });

  expect(isPresentationProtected(CompoundFile.open(file)!)).toBe(true);
  const [slide] = new PptxSource(new PptParts(unlock(file, "grün 7"), 1)).readPieces(0);
  expect(JSON.stringify(slide)).toContain("Plans");
  const failing = (given?: string) => () => unlock(file, given);
  expect(failing("grün 8")).toThrow(expect.objectContaining({ code: "invalid-password" }));
  expect(failing()).toThrow(expect.objectContaining({ code: "encrypted" }));
});

test.each([
  ["mixed", "grün 7"],
  ["oldest", "grun 7"],
])("a document of the %s kind opens with its password alone", (name, password) => {
  const file = fileOf(name, "doc");
  // The mark must be there before and gone afterwards, which shows that the file was protected at
  // all.
  expect(readPasswordMark(CompoundFile.open(file)!)).toBeDefined();
  const opened = unlock(file, password);
  expect(readPasswordMark(CompoundFile.open(opened)!)).toBeUndefined();
  const [piece] = new DocSource(opened, defaultResourcePolicy).readPieces();
  expect(piece?.body).toMatchObject([{ runs: [{ text: "Behind the password" }] }]);
  const failing = (given?: string) => () => unlock(file, given);
  expect(failing("grün 8")).toThrow(expect.objectContaining({ code: "invalid-password" }));
  expect(failing()).toThrow(expect.objectContaining({ code: "encrypted" }));
});
