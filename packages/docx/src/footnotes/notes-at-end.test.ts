/*
 * Checks where endnotes and moved footnotes land in the sequence of the body. Each entry is
 * written as a short word: a bar for a new section, p for other entries that are not notes, and
 * for a note its kind's first letter, its id and a plus if it opens its group.
 */
import { readDocument } from "@orvane/parsers/docx/document.fixture";
import { expect, test } from "vitest";
import { finish } from "../flow/steps.ts";
import { buildBodyLayoutInput } from "../prepare/body-sequence.ts";

const mention = (id: number) =>
  `<w:p><w:r><w:footnoteReference w:id="${id}"/><w:endnoteReference w:id="${id}"/></w:r></w:p>`;
const notes = (kind: string) => [1, 2, 3].map((id) => `<w:${kind} w:id="${id}"><w:p/></w:${kind}>`);
/**
 * Note 3 is mentioned in both sections but appears once, where it was met first; note 2 is not
 * mentioned and does not appear.
 */
const body = `${mention(3)}<w:p><w:pPr><w:sectPr/></w:pPr></w:p>${mention(1)}${mention(3)}`;

test.each([
  ["endnotes follow all of the text", "", "p p | p p e3+ e1"],
  ["or each section", '<w:endnotePr><w:pos w:val="sectEnd"/></w:endnotePr>', "p p e3+ | p p e1+"],
  [
    "and so may footnotes",
    '<w:footnotePr><w:pos w:val="docEnd"/></w:footnotePr>',
    "p p | p p f3+ f1 e3+ e1",
  ],
])("%s", (_name, settings, expected) => {
  const document = readDocument(body, {
    settings,
    footnotes: notes("footnote").join(""),
    endnotes: notes("endnote").join(""),
  });
  const entries = finish(buildBodyLayoutInput(document)).sequence.map((entry) => {
    if (entry.kind !== "note") return entry.kind === "begin-section" ? "|" : "p";
    const { story, storyInstance } = entry.source;
    return `${story.charAt(0)}${storyInstance}${entry.isFirst ? "+" : ""}`;
  });
  expect(entries.join(" ")).toBe(expected);
});
