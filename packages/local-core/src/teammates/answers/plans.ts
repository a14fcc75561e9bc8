import type { Answer } from "./reply.ts";
import { scriptedAnswer } from "./ways.ts";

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

export const helpAnswer: Answer = (question) => ({
  ...scriptedAnswer(question),
  text: `Plenty, ${question.firstName}. Ask the way you'd ask a colleague:

- **Wren** writes: *“Make slides for Monday's meeting”*
- **Milo** counts: *“What if we changed the price?”*
- **Ines** builds: *“Build a page for the launch”*
- I keep things moving: *“Remind me every Monday to send the update”*

Put two of us in a group, write **@** and a name, and we'll sort it out between us. You can also drop in a file, react with an emoji, or answer in a thread.

${scriptedAnswer(question).text}`,
});

export const newTeammateAnswer: Answer = () => ({
  text: "I know somebody. **Sol** reads ten pages and tells you the one that matters. Shall I bring her in?",
  wish: { kind: "marketplace", entryId: "researcher" },
});
