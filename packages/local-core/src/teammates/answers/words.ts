/*
 * Builds ready answers from fixed texts, which are looked up in the locale of whoever asks. Plain
 * answers carry only text. The brief hands on its document as markdown, which becomes a file only
 * when the reply is written, whereas the slides are made into bytes at once.
 */
import { SLIDES_TYPE } from "../../office/office-types.ts";
import { plainLine } from "../../office/slides/slide-text.ts";
import { presentation } from "../../office/slides/slides.ts";
import { say } from "../spoken/spoken.ts";
import type { Answer } from "./reply.ts";

export const planAnswer: Answer = ({ locale }) => ({ text: say(locale, "plan") });

export const announcementAnswer: Answer = ({ locale }) => ({ text: say(locale, "announcement") });

export const briefAnswer: Answer = ({ firstName: name, locale }) => ({
  text: say(locale, "brief"),
  document: {
    name: "launch-brief.docx",
    language: locale,
    title: say(locale, "brief.title"),
    subtitle: say(locale, "brief.subtitle"),
    markdown: say(locale, "brief.text", { name }),
  },
});

export const slidesAnswer: Answer = ({ locale }) => ({
  text: say(locale, "slides"),
  files: [
    {
      name: "monday-meeting.pptx",
      mimeType: SLIDES_TYPE,
      bytes: presentation({
        title: say(locale, "week.launch"),
        subtitle: say(locale, "slides.subtitle"),
        author: "Wren",
        language: locale,
        personLanguages: [],
        slides: (["slides.first", "slides.second", "slides.third"] as const).map((key) => {
          // The first line of a text is the slide's title and the others are its lines: "A\nB\nC"
          // gives the title A with B and C below.
          const [title = "", ...lines] = say(locale, key).split("\n");
          return { title, lines: lines.map(plainLine) };
        }),
      }),
    },
  ],
});
