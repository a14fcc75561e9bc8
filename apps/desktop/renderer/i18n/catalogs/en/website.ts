/*
 * Holds the English texts of the website: the hero of its home page, and under website.shared.
 * what its pages have in common, such as navigation, footer, controls and the offer to switch
 * language. It is plain data, a flat map from dotted key to message.
 */
import type { MessageCatalog } from "@orvane/protocol/i18n/messages";

/**
 * With as const satisfies, the entries are checked against MessageCatalog while the exported type
 * keeps each literal key and text; a plain annotation would widen them. Keys are case-sensitive,
 * so the endings Docs, X and GitHub must keep their capitals.
 */
export const website = {
  "website.home.hero.title": "Orvane, Your AI Teammates",
  "website.home.hero.subtitle":
    "Start a conversation. Your AI teammates work together to get things done. Use Orvane with friends, family, or coworkers.",
  "website.shared.actions.or": "or",
  "website.shared.models": "Models",
  "website.shared.connectors": "Connectors",
  "website.shared.footer.description": "One place for people and AI teammates.",
  "website.shared.controls.language": "Switch language",
  "website.shared.controls.theme": "Appearance",
  "website.shared.languageSuggestion.title": "Switch to English?",
  "website.shared.languageSuggestion.description": "This page is available in English.",
  "website.shared.languageSuggestion.switch": "Switch to English",
  "website.shared.languageSuggestion.keep": "Keep this language",
  "website.shared.languageSuggestion.close": "Close",
  "website.shared.languageSuggestion.failed": "Could not change the language",
  "website.shared.nav.home": "Home",
  "website.shared.nav.together": "Together",
  "website.shared.nav.pricing": "Pricing",
  "website.shared.nav.start": "Start",
  "website.shared.nav.menu": "app",
  "website.shared.nav.navigation": "Navigation",
  "website.shared.navigation.Docs": "Getting started",
  "website.shared.navigation.X": "X",
  "website.shared.navigation.GitHub": "GitHub",
} as const satisfies MessageCatalog;
