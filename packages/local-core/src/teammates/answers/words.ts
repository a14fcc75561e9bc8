import { DOCUMENT_TYPE, textDocument } from "../../office/document.ts";
import { presentation, SLIDES_TYPE } from "../../office/slides.ts";
import type { Answer } from "./reply.ts";

export const announcementAnswer: Answer = () => ({
  text: `Here's a first version. It says what changes for people, then gives them one thing to do.

> **Your week now fits on one page.**
>
> Starting today, everything your team promised each other is in one place, with a name and a day next to it. Nothing to set up. Open it, and Monday's meeting is half as long.
>
> **Have a look →**

Two notes:

1. I left out *how* it works. People ask when they care.
2. If your readers already know you, cut the middle paragraph. It still stands.`,
});

export const briefAnswer: Answer = ({ firstName }) => ({
  text: "One page, as promised. The last line is the important one: somebody's name has to be on it before you send it around.",
  files: [
    {
      name: "launch-brief.docx",
      mimeType: DOCUMENT_TYPE,
      bytes: textDocument("Launch brief", "One page, so that everybody reads it", [
        { heading: "What changes" },
        {
          text: "From Thursday, every team sees its week on one page: **what was promised, by whom, and for when.**",
        },
        { heading: "How we'll know it worked" },
        {
          bullets: [
            "Ten teams open it on three days of the first week.",
            "Monday's meeting ends before the coffee does.",
            "Nobody asks where the old list went.",
          ],
        },
        { heading: "Who does what" },
        {
          table: [
            ["What", "Who", "When"],
            ["Page is live for ten teams", "Ines", "Monday"],
            ["Announcement", "Wren", "Wednesday"],
            ["Everybody gets it", "Ines", "Thursday"],
            ["What we learned, in one chart", "Milo", "Friday"],
          ],
        },
        { heading: "Who decides" },
        { text: `${firstName}. If it's unclear on Wednesday evening, we wait a day.` },
      ]),
    },
  ],
});

export const slidesAnswer: Answer = () => ({
  text: "Four slides. You'll want to add a fifth; try it without. Each one says its point in the title, so people can look at you instead of the wall.",
  files: [
    {
      name: "monday-meeting.pptx",
      mimeType: SLIDES_TYPE,
      bytes: presentation(
        { title: "Launch week", subtitle: "What happens, and who makes it happen" },
        [
          {
            title: "Ten teams first, everybody on Thursday",
            points: [
              "Monday: ten teams that said yes",
              "Wednesday: we read what they wrote, and fix the one thing they all mention",
              "Thursday, nine o'clock: everybody",
            ],
          },
          {
            title: "We stop if Monday's meeting gets longer",
            points: [
              "The page has to save time from the first day",
              "If it doesn't, we wait a week, and nobody has to apologise",
            ],
          },
          {
            title: "What we need from you today",
            points: ["One name for support on Thursday", "A yes, or the reason for a no"],
          },
        ],
      ),
    },
  ],
});

export const shorterAnswer: Answer = () => ({
  text: `I can't work on a text of yours: my answers were written beforehand. But I'd ask two things of each sentence in it:

- **Who needs it?**
- **What will they do because of it?**

Strike those without an answer. What's left is usually short enough.`,
});
