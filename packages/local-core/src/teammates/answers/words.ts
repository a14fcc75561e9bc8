import { SLIDES_TYPE } from "../../office/office-types.ts";
import { plainLine } from "../../office/slides/slide-text.ts";
import { presentation } from "../../office/slides/slides.ts";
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
  document: {
    name: "launch-brief.docx",
    title: "Launch brief",
    subtitle: "One page, so that everybody reads it",
    markdown: `# What changes

From Thursday, every team sees its week on one page: **what was promised, by whom, and for when.**

# How we'll know it worked

- Ten teams open it on three days of the first week.
- Monday's meeting ends before the coffee does.
- Nobody asks where the old list went.

# Who does what

| What | Who | When |
| --- | --- | --- |
| Page is live for ten teams | Ines | Monday |
| Announcement | Wren | Wednesday |
| Everybody gets it | Ines | Thursday |
| What we learned, in one chart | Milo | Friday |

# Who decides

${firstName}. If it's unclear on Wednesday evening, we wait a day.`,
  },
});

export const slidesAnswer: Answer = () => ({
  text: "Four slides. You'll want to add a fifth; try it without. Each one says its point in the title, so people can look at you instead of the wall.",
  files: [
    {
      name: "monday-meeting.pptx",
      mimeType: SLIDES_TYPE,
      bytes: presentation({
        title: "Launch week",
        subtitle: "What happens, and who makes it happen",
        ...{ author: "Wren", language: "en", personLanguages: [] },
        slides: [
          {
            title: "Ten teams first, everybody on Thursday",
            lines: [
              "Monday: ten teams that said yes",
              "Wednesday: we read what they wrote, and fix the one thing they all mention",
              "Thursday, nine o'clock: everybody",
            ].map(plainLine),
          },
          {
            title: "We stop if Monday's meeting gets longer",
            lines: [
              "The page has to save time from the first day",
              "If it doesn't, we wait a week, and nobody has to apologise",
            ].map(plainLine),
          },
          {
            title: "What we need from you today",
            lines: ["One name for support on Thursday", "A yes, or the reason for a no"].map(
              plainLine,
            ),
          },
        ],
      }),
    },
  ],
});

export const shorterAnswer: Answer = () => ({
  text: `I can't work on a text of yours: my answers were written beforehand. But I'd ask two things of each sentence in it:

- **Who needs it?**
- **What will they do because of it?**

Strike those without an answer. What's left is usually short enough.`,
});
