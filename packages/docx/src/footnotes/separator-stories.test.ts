import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { buildNoteLayoutSettingsInput } from "./note-settings.ts";
import { separatorParagraphs } from "./separator-stories.ts";

test("a separator's mark becomes a line of its length", () => {
  const separator = (mark: string) =>
    `<w:footnote w:type="${mark}" w:id="${mark}"><w:p><w:r><w:${mark}/></w:r></w:p></w:footnote>`;
  const document = readDocument("<w:p/>", {
    footnotes: separator("separator") + separator("continuationSeparator"),
  });
  const { separators } = buildNoteLayoutSettingsInput(document);
  const lengthsAt = (widthPt: number) =>
    Object.values(separators.footnote).map((story) => {
      const [rule] = separatorParagraphs(story, widthPt, false)[0]?.runs ?? [];
      return rule?.type === "shape" && rule.widthPt;
    });
  expect(lengthsAt(400)).toEqual([144, 400]);
  expect(lengthsAt(100)).toEqual([100, 100]);
});
