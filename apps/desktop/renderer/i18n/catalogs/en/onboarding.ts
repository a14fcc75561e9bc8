import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

export const onboarding: MessageCatalog = {
  "onboarding.salutation": "Hola, {userName}",
  "onboarding.agents_intro":
    "There {agentsCount, plural, one {is already one AI teammate} other {are already # AI teammates}} here ({agents}). ",
  "onboarding.agent_roles.research": "{agent_research}",
  "onboarding.agent_roles.coding": "{agent_coding}",
  "onboarding.templates.orvane.messages.greeting":
    "{salutation}, soy {agentName}, el primer compañero de IA de este espacio.",
};
