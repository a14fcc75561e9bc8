/*
 * Builds diagram data with more texts than get drawn and checks how the row of boxes ends.
 */
import { expect, test } from "vitest";
import { element } from "../xml/build-element.ts";
import { diagramBoxes } from "./diagram-boxes.ts";
import { lettersOf } from "./diagram-points.ts";

test("a diagram of more boxes than anybody can read ends with dots", () => {
  const point = (_: unknown, index: number) => {
    const text = element("a:p", {}, [element("a:r", {}, [element("a:t", {}, `Box ${index}`)])]);
    return element("dgm:pt", { modelId: index }, [element("dgm:t", {}, [text])]);
  };
  // Without links every point stands at the top and gets its own box.
  const points = element("dgm:ptLst", {}, Array.from({ length: 1_010 }, point));
  const data = element("dgm:dataModel", {}, [points]);
  const boxes = diagramBoxes(data, { width: 9e6, height: 6e6 })?.children ?? [];
  const texts = boxes.map((box) => lettersOf(box.children.at(-1)!.children.at(-1)!));
  // Boxes 0 to 999 use up the room for 1000 texts, so the next holds only dots.
  expect(texts.slice(999)).toEqual(["Box 999", "…"]);
});
