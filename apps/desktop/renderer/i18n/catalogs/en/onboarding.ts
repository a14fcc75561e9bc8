import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

export const onboarding: MessageCatalog = {
  "onboarding.salutation": "Hola, {userName}",
  "onboarding.salutation_generic": "Hello,",
  "onboarding.agents_intro":
    "There {agentsCount, plural, one {is already one AI teammate} other {are already # AI teammates}} here ({agents}). ",
  "onboarding.agent_roles.research": "{agent_research}",
  "onboarding.agent_roles.coding": "{agent_coding}",
  "onboarding.templates.orvane.title": "Welcome",
  "onboarding.templates.orvane.messages.greeting":
    "{salutation} I'm {agentName}, the first AI teammate of this space.",
  "onboarding.templates.orvane.messages.capabilities":
    "I can look things up, write, plan and build with you. Tell me what you are working on.",
  "onboarding.templates.orvane.messages.teammates":
    "You can add more AI teammates, each with a task of its own.",
  "onboarding.templates.orvane.messages.friends":
    "Work is better together: add the people you work with.",
  "onboarding.templates.orvane.messages.invitation": "Would you like an invite link for them?",
  "onboarding.templates.research.title": "Research",
  "onboarding.templates.research.messages.intro":
    "I find sources, compare them and sum up what matters. What would you like to know?",
  "onboarding.templates.coding.title": "Coding",
  "onboarding.templates.coding.messages.intro":
    "I write, read and test code. Show me what you are building.",
  "onboarding.templates.default.title": "New conversation",
  "onboarding.templates.default.messages.intro": "What can I do for you?",
};
