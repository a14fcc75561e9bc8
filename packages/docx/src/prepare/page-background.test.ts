/*
 * Checks one background from two ends: the colour and commands that paintPageBackground makes of
 * it, and the resources that collectPaintResources gathers from a document that carries it.
 */
import type { PageBackground } from "@orvane/core/models/word-document";
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { finish } from "../flow/steps.ts";
import { collectPaintResources } from "../paint/collect-resources.ts";
import { paintPageBackground } from "./page-background.ts";

test("a picture on the ground of the pages is found when they are painted", () => {
  const background: PageBackground = {
    color: "FFEEDD",
    fills: [
      { fillType: "solid", color: "00FF00" },
      { fillType: "image", imagePath: "word/media/paper.png", mimeType: "image/png" },
    ],
  };
  // The same record goes into the document, so that both calls start from the same fills.
  const document = { ...readDocument("<w:p/>"), __pageBackground: background };
  const { color, commands } = paintPageBackground(background, 300, 400);
  const keys = commands.flatMap((one) => ("resourceKey" in one ? [one.resourceKey] : []));
  expect(color).toBe("#FFEEDD");
  expect(keys).toEqual([...finish(collectPaintResources(document)).keys()]);
});
