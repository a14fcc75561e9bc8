/*
 * Supplies the English text for conversations opened from a template: a title for the conversation
 * and the words an agent opens it with. The keys are flat strings that carry their own path, from
 * the template to its title or to one of its messages. One template spreads its opening over
 * several messages, while the others make do with a single intro. Names in braces are slots filled
 * at display time, so the code that shows a message must supply values under exactly those names.
 */
import type { MessageCatalog } from "@orvane/protocol/i18n/messages";

export const onboarding = {
  "onboarding.templates.orvane.title": "Welcome",
  "onboarding.templates.orvane.messages.greeting":
    "{salutation}, I'm {agentName}, the first AI teammate in this space.",
  "onboarding.templates.orvane.messages.capabilities":
    "I can look things up, write, plan and build with you. Tell me what you are working on.",
  "onboarding.templates.orvane.messages.teammates":
    "{agentsIntro}I have a computer of my own, so I can do almost anything that a person does on one. Hand me work as you would to a teammate. If you like, I can also create more AI teammates at any time.",
  "onboarding.templates.orvane.messages.friends":
    "Work is better together: add the people you work with.",
  "onboarding.templates.orvane.messages.invitation": "Would you like an invite link for them?",
  "onboarding.templates.research.title": "Research",
  "onboarding.templates.research.messages.intro":
    "I'm {agentName}. I dig into questions, compare options and turn what I find into clear answers, with sources that you can check.\n\n{agent_orvane} brought me in. What would you like to know?",
  "onboarding.templates.coding.title": "Coding",
  "onboarding.templates.coding.messages.intro":
    "I'm {agentName}. I turn ideas into tools that work, write code and debug it with you.\n\n{agent_orvane} brought me in. What are you building?",
  "onboarding.templates.default.title": "New conversation",
  "onboarding.templates.default.messages.intro": "What can I do for you?",
} as const satisfies MessageCatalog;
