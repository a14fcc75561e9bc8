import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

export const website: MessageCatalog = {
  "website.home.hero.title": "Orvane, Your AI Teammates",
  "website.home.hero.subtitle":
    "Start a conversation. Your AI teammates work together to get things done. Use Orvane with friends, family, or coworkers.",
  "website.shared.controls.language": "Switch language",
  "website.shared.languageSuggestion.title": "Mudar para português?",
  "website.shared.languageSuggestion.description": "Esta página está disponível em português.",
  "website.shared.nav.menu": "app",
};
