import { expect, test } from "vitest";
import { paintApart } from "./paint-apart.ts";

test("a painter that fails within a clip cuts nothing off what follows", () => {
  const context = document.createElement("canvas").getContext("2d")!;
  const failures: unknown[] = [];
  context.save();
  context.fillStyle = "#ff0000";
  paintApart(
    context,
    () => {
      context.translate(50, 50);
      context.save();
      context.rect(0, 0, 1, 1);
      context.clip();
      context.save();
      throw new Error("no such picture");
    },
    (error) => failures.push(error),
  );
  context.fillRect(0, 0, 20, 20);
  context.restore();
  expect([...context.getImageData(10, 10, 1, 1).data]).toEqual([255, 0, 0, 255]);
  expect([failures.length, context.fillStyle, context.lineDashOffset]).toEqual([1, "#000000", 0]);
});
