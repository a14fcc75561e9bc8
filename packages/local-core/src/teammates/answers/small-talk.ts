// Hellos, thanks, files without a question, and all that matches nothing else.

import type { Script } from "../personas.ts";
import type { Answer } from "./reply.ts";

export const helloAnswer: Answer = ({ firstName, script }) => ({
  text: {
    guide: `Hello ${firstName}! Good to have you here. Tell me what's on your desk today, or ask *“What can you all do?”*`,
    writer: `Hello ${firstName}. What are we saying, and to whom?`,
    analyst: `Hi ${firstName}. Ask me how launch week went. I've been wanting to tell somebody.`,
    engineer: `Hey ${firstName}. Something broken, or something new?`,
    general: `Hello ${firstName}. What shall we do first?`,
  }[script],
});

export const agreement: Answer = ({ script }) => ({
  text: {
    guide: "I'd go with that.",
    writer: "Nothing to add, for once.",
    analyst: "The numbers agree.",
    engineer: "Works for me.",
    general: "Same here.",
  }[script],
});

export const thanksAnswer: Answer = ({ script }) => ({
  text: {
    guide: "Any time. That's what I'm here for.",
    writer: "You're welcome. Send it before you change it again.",
    analyst: "Gladly. Let me know what you decide; I like to see how they turn out.",
    engineer: "Sure. Shout if it breaks.",
    general: "You're welcome.",
  }[script],
});

const remarks: readonly (readonly [RegExp, Readonly<Record<Script, string>>])[] = [
  [
    /^image\//,
    {
      guide: "Nice. Shall we show it to the others? Forward it to a group, and they'll see it.",
      writer: "Good picture. It needs a caption that says what *isn't* in it. What's the story?",
      analyst: "I see that it's a picture. Is there a number in it that decides something?",
      engineer: "Got it. Is that to be built, or to be fixed?",
      general: "Got the picture. What should I look at?",
    },
  ],
  [
    /sheet|excel|csv/,
    {
      guide: "A spreadsheet! Milo will want to see it. Send it to him, or put us both in a group.",
      writer: "Numbers are Milo's table. If there's a sentence to write about them, that's mine.",
      analyst: "Lovely. Which column decides something? Start there.",
      engineer:
        "People could filter that on a small page. Ask me for *a page*, and I'll show you one.",
      general: "I have the sheet. Which column matters?",
    },
  ],
];

const plainRemark: Readonly<Record<Script, string>> = {
  guide: "Safely here. Who should read it?",
  writer: "I have it. Shorter, kinder or clearer? Pick two.",
  analyst: "I have it. What do you want to know from it?",
  engineer: "I have it. What should it do that it doesn't?",
  general: "I have it. What should I look for?",
};

export const fileAnswer: Answer = ({ files, script }) => {
  const [first] = files;
  const remark = remarks.find(([type]) => type.test(first?.mime_type ?? ""))?.[1] ?? plainRemark;
  const name = (first?.name ?? "").replace(/[*_`[\]\\<>]/g, "\\$&");
  const others = files.length > 1 ? ` and ${files.length - 1} more` : "";
  return { text: `**${name}**${others}. ${remark[script]}` };
};

/** What somebody chose on a card comes back as its label and a line for each field. */
export const choiceAnswer: Answer = ({ content }) => {
  const [first = "", ...fields] = content.split("\n");
  const label = first.replace(/^\[ui-submit[^\]]*\]\s*/, "");
  const chosen = fields.map((field) => `- ${field}`).join("\n");
  return {
    text: `**${label}.** Decided, then.${chosen && `\n\n${chosen}`}`,
  };
};

/** Nobody is to think that it was understood, or done. */
const unknown = "That isn't in my script.";

export const otherAnswer: Answer = ({ script }) => ({
  text: {
    guide: `${unknown} I'm better at starting things than at small talk, so let's start one: ask for **a plan**, **a reminder**, or *“What can you all do?”*`,
    writer: `${unknown} If I had to write that down, I'd ask who reads it first. Try me with **an announcement**, **a one-page brief** or **slides**.`,
    analyst: `${unknown} What would you do differently if the answer were twice as high? If nothing, we can skip it. If something, ask me for **the numbers**, **a spreadsheet**, or *“What if we changed the price?”*`,
    engineer: `${unknown} I'd build the smallest version that can be wrong in an interesting way. Ask me for **a page**, **some code**, or what is **in my home folder**.`,
    general: `${unknown} I can take **a plan**, **the numbers**, **a page** or **a document** off your hands. Which one?`,
  }[script],
});
