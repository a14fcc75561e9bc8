/*
 * Holds the texts for browsing ready-made agents, finding agents installed on the member's own
 * computers, and confirming an addition. en.ts spreads this object into englishCatalog together
 * with the other catalogs and takes TextKey from the keys of the whole. In such a spread a later
 * object silently replaces an equal key, so the agent-marketplace prefix is what keeps these
 * entries apart. A key that begins with at_home.agent-marketplace is a separate entry and does not
 * override one from here.
 */
import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

/**
 * Braced names must match the values passed in: group_count with a count of 3 reads "Group · 3".
 * no_computer and none_found cover different empty states: in the first there is no computer
 * connected, in the second the computers have yielded no agents. Failure texts also say what to do
 * next, such as archiving an agent at the limit or choosing another name. description_many is
 * listed in FreelyFilled, so a translation of it is typed as a plain string. The space that ends
 * approval.separator is part of the text.
 */
export const agentMarketplace: MessageCatalog = {
  "agent-marketplace.title": "Explore agents",
  "agent-marketplace.filters": "Browse agents",
  "agent-marketplace.search": "Search agents",
  "agent-marketplace.loading": "Loading…",
  "agent-marketplace.view_detail": "Add {name}",
  "agent-marketplace.group_count": "Group · {count}",
  "agent-marketplace.empty": "No agents here yet.",
  "agent-marketplace.no_results": "No matches. Try another search.",
  "agent-marketplace.use_failed": "Could not add this agent. Please try again.",
  "agent-marketplace.unavailable": "This agent is no longer available.",
  "agent-marketplace.limit_reached":
    "This space has reached its agent limit. Archive an agent or upgrade to add more.",
  "agent-marketplace.name": "Name in this space",
  "agent-marketplace.group_name": "Group name in this space",
  "agent-marketplace.cancel": "Cancel",
  "agent-marketplace.add_open": "Add and open",
  "agent-marketplace.create": "Create",
  "agent-marketplace.import": "Import",
  "agent-marketplace.coming_soon": "Coming soon",
  "agent-marketplace.featured": "Featured",
  "agent-marketplace.create_options": "More creation options",
  "agent-marketplace.create_hint": "Want a ready-made starting point?",
  "agent-marketplace.browse_agent_marketplace": "Browse ready-made agents",
  "agent-marketplace.model": "Model",
  "agent-marketplace.default_model": "Use system default",
  "agent-marketplace.local.tab": "Local agents",
  "agent-marketplace.local.load_failed": "Could not load your computers.",
  "agent-marketplace.local.description": "Use {name} on {computer} in Orvane.",
  "agent-marketplace.local.description_many":
    "Use {name} em {computer} e {others, plural, one {mais # computador} other {mais # computadores}} no Orvane.",
  "agent-marketplace.local.computer": "Computer",
  "agent-marketplace.local.offline": "Offline",
  "agent-marketplace.local.no_computer":
    "Connect a computer to add the agents installed on it, such as Claude Code or Codex.",
  "agent-marketplace.local.none_found":
    "No agents found on your computers yet. Install Claude Code, Codex or another supported CLI, then scan again.",
  "agent-marketplace.local.manage_computers": "Manage computers",
  "agent-marketplace.local.name_taken": "An agent already uses this name. Choose another.",
  "agent-marketplace.local.computer_offline":
    "This computer is offline. Add the agent once it is back online.",
  "agent-marketplace.local.summary":
    "{computers, plural, one {# computador conectado} other {# computadores conectados}}, {agents, plural, one {# agente local encontrado} other {# agentes locais encontrados}}",
  "agent-marketplace.local.all_computers": "All computers",
  "agent-marketplace.approval.title_agent": "Add the agent “{entry}”",
  "agent-marketplace.approval.title_group": "Add the agent team “{entry}”",
  "agent-marketplace.approval.separator": ", ",
  "agent-marketplace.approval.slots":
    "Usa {count, plural, one {# plaza de agente} other {# plazas de agente}}",
  "agent-marketplace.approval.entry_gone": "This entry is no longer in the agent catalog.",
  "agent-marketplace.approval.add": "Add",
  "agent-marketplace.approval.open_chat": "Open the chat",
  "agent-marketplace.approval.open_group": "Open the group",
};
