import { readFileSync } from "node:fs";
import { OoxmlError } from "@orvane/core/errors/coded-errors";
import { defaultResourcePolicy } from "@orvane/core/worker/resource-policy";
import { expect, test } from "vitest";
import { CompoundFile } from "../compound/compound-file.ts";
import { DocSource } from "../doc/doc-source.ts";
import { readPasswordMark } from "../doc/password-mark.ts";
import { OfficePackage } from "../package/office-package.ts";
import { isWorkbookProtected } from "../xls/password-record.ts";
import { XlsSource } from "../xls/xls-source.ts";
import { readSheet } from "../xlsx/workbook.fixture.ts";
import { unlock } from "./unlock.ts";

const fileOf = (name: string, ending = "docx") =>
  new Uint8Array(readFileSync(new URL(`./fixtures/${name}.${ending}`, import.meta.url)));

test.each(["newer", "older"])("a file of the %s kind opens with its password alone", (name) => {
  const file = fileOf(name);
  const opened = new OfficePackage(unlock(file, "grün 7"), defaultResourcePolicy);
  expect(new TextDecoder().decode(opened.read("d.xml"))).toContain("Behind the password");
  expect(() => unlock(file, "grün 8")).toThrow(
    expect.objectContaining({ code: "invalid-password" }),
  );
});

test.each(["newer", "older"])("a damaged file of the %s kind ends with its reason", (name) => {
  const file = fileOf(name);
  for (let at = 8; at < file.length; at += 211) {
    const damaged = file.slice(0, at % 5 === 0 ? at : undefined);
    if (at < damaged.length) damaged[at] = 0xff;
    try {
      unlock(damaged, "grün 7");
    } catch (error) {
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
  expect(isWorkbookProtected(CompoundFile.open(opened)!)).toBe(false);
  const source = new XlsSource(opened, defaultResourcePolicy);
  expect(JSON.stringify([readSheet(source).rows, source.readFrame()])).toContain(text);
  const failing = (given?: string) => () => unlock(file, given);
  expect(failing("grün 8")).toThrow(expect.objectContaining({ code: "invalid-password" }));
  expect(failing()).toThrow(expect.objectContaining({ code: "encrypted" }));
});

test.each([
  ["mixed", "grün 7"],
  ["oldest", "grun 7"],
])("a document of the %s kind opens with its password alone", (name, password) => {
  const file = fileOf(name, "doc");
  expect(readPasswordMark(CompoundFile.open(file)!)).toBeDefined();
  const opened = unlock(file, password);
  expect(readPasswordMark(CompoundFile.open(opened)!)).toBeUndefined();
  const [piece] = new DocSource(opened, defaultResourcePolicy).readPieces();
  expect(piece?.body).toMatchObject([{ runs: [{ text: "Behind the password" }] }]);
  const failing = (given?: string) => () => unlock(file, given);
  expect(failing("grün 8")).toThrow(expect.objectContaining({ code: "invalid-password" }));
  expect(failing()).toThrow(expect.objectContaining({ code: "encrypted" }));
});
