import type { Answer } from "./reply.ts";

export const planAnswer: Answer = () => ({
  text: `Five days, one thing a day. Every line has a name on it, so nobody has to ask.

| Day | What | Who |
| --- | --- | --- |
| Monday | Ten teams try it | Ines |
| Tuesday | Ask them what got in the way | You |
| Wednesday | Fix only what they all mention | Ines |
| Thursday | Announce it, at nine | Wren |
| Friday | Look at one number, and decide what's next | Milo |

If a day slips, move the rest with it. **Thursday is only Thursday if Wednesday happened.**`,
});

export const helpAnswer: Answer = ({ firstName, atService }) => ({
  text: `Plenty, ${firstName}. Ask the way you'd ask a colleague:

- **Wren** writes: *“Make slides for Monday's meeting”*
- **Milo** counts: *“What if we changed the price?”*
- **Ines** builds: *“Build a page for the launch”*
- I keep things moving: *“Remind me every Monday to send the update”*

Put two of us in a group, write **@** and a name, and we'll sort it out between us. You can also drop in a file, react with an emoji, or answer in a thread.

${atService ? scriptedAtService : scriptedHere}`,
});

const scriptedHere =
  "We are scripted: we show you how working here feels, without any service behind it. Start a model program on this computer, or name a server in *models.json* in the data folder, and we think for ourselves. All you write stays on this computer, unless you connect a service and have us use it.";
const scriptedAtService =
  "We are scripted: we show you how working here feels. Whoever runs this workspace's service can lend us a model, and we think for ourselves.";

export const newTeammateAnswer: Answer = () => ({
  text: "I know somebody. **Sol** reads ten pages and tells you the one that matters. Shall I bring her in?",
  wish: { kind: "marketplace", entryId: "researcher" },
});

const weekdays = ["sunday", "monday", "tuesday", "wednesday", "thursday", "friday", "saturday"];

export const reminderAnswer: Answer = ({ content }) => {
  const { schedule, words } = scheduleFrom(content);
  const prompt = whatToDo(content);
  return {
    text: `It's in the book: **${words}**, I'll write to you about “${prompt}”. You can pause or delete it under [Your scheduled jobs](/app/scheduled). I only wake up while Orvane is open.`,
    task: { title: prompt, prompt, schedule },
  };
};

/** Minute, hour, day, month, weekday; nine o'clock unless an hour is named. */
export function scheduleFrom(content: string): {
  readonly schedule: string;
  readonly words: string;
} {
  const text = content.toLowerCase();
  if (/\b(?:every hour|hourly)\b/.test(text)) return { schedule: "0 * * * *", words: "every hour" };
  const [, digits, minutes = "00", half] =
    /\bat (\d{1,2})(?::(\d{2}))?\s*(am|pm)?/.exec(text) ?? [];
  const named = digits === undefined ? 9 : Number(digits) % (half ? 12 : 24);
  const hour = half === "pm" ? named + 12 : named;
  const minute = Math.min(Number(minutes), 59);
  const time = `${hour}:${String(minute).padStart(2, "0")}`;
  const day = weekdays.findIndex((name) => text.includes(name));
  if (day >= 0) {
    const name = weekdays[day] ?? "";
    const capital = name.charAt(0).toUpperCase() + name.slice(1);
    return { schedule: `${minute} ${hour} * * ${day}`, words: `every ${capital} at ${time}` };
  }
  if (/\b(?:weekday|workday|working day)s?\b/.test(text))
    return { schedule: `${minute} ${hour} * * 1-5`, words: `every weekday at ${time}` };
  return { schedule: `${minute} ${hour} * * *`, words: `every day at ${time}` };
}

function whatToDo(content: string): string {
  const [, wish] = /\bto (.+)$/is.exec(content) ?? [];
  const words = (wish ?? content)
    .replace(/\s+/g, " ")
    .trim()
    .replace(/[.!?]+$/, "");
  return words.length > 80 ? `${words.slice(0, 79).trimEnd()}…` : words;
}
