// This worker opens .docx files.

import { DocxSource } from "@orvane/parsers/docx/docx-source";
import { prepareReaders } from "@orvane/parsers/docx/late-readers";
import { unreadableDocument } from "@orvane/parsers/docx/unreadable-document";
import { OfficePackage } from "@orvane/parsers/package/office-package";
import { NotOoxmlError } from "@orvane/parsers/package/parser-limits";
import { isDamage } from "@orvane/parsers/source/coded-failure";
import { loadShapes } from "../anchors/late-shapes.ts";
import { serveWordDocument } from "./serve-word-document.ts";

serveWordDocument(async (bytes, limits) => {
  const file = await OfficePackage.open(bytes, limits);
  try {
    return new DocxSource(file, await prepareReaders(loadShapes, file));
  } catch (failure) {
    // It is a document all the same, and its viewer says what is wrong with it.
    if (isDamage(failure) && !(failure instanceof NotOoxmlError)) {
      return unreadableDocument(file, failure.message);
    }
    throw failure;
  }
});
