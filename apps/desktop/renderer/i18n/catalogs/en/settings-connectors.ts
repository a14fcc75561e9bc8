/*
 * Holds the English texts for connecting outside accounts to agents, as a flat map from dotted key
 * to message. The texts cover the settings list and its filters, the errors of connecting an
 * account or an MCP server, the approval question for a group or another member's agent, and the
 * card that asks to connect. Nothing runs here: translateHere in the provider passes the key and
 * its values to translate. It treats keys that start with settings.connectors. specially,
 * preferring a twin under at_home. whenever the English catalog has one, whatever isAtHome says.
 */
import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

/**
 * Names in braces are a contract with the callers, so a renamed one must change there and in every
 * language. A plural text picks its branch by count and writes the number for #: accounts_count
 * gives "1 account" for 1 and "3 accounts" for 3. Some texts quote others: group_hint repeats the
 * label of allow_always word for word, and several hints name Settings → Connectors, so change
 * these together. agent_hint needs a creator; agent_hint_unknown is the wording without that name.
 * Equal texts under two keys, such as status_connected and status_filter_connected, are separate:
 * editing one leaves the other.
 */
export const settingsConnectors: MessageCatalog = {
  "settings.connectors.title": "Connectors",
  "settings.connectors.description":
    "Connect your own accounts so agents can read them when you ask. The accounts are yours: they work in your own one-on-one conversations in this space. In a group, or with an agent another member set up, they work only after you allow them there.",
  "settings.connectors.not_configured": "Connectors are not available yet.",
  "settings.connectors.empty": "No connectors are available yet.",
  "settings.connectors.load_failed": "Couldn't load your connectors.",
  "settings.connectors.retry": "Retry",
  "settings.connectors.status_connected": "Connected",
  "settings.connectors.status_reauth": "Reconnect required",
  "settings.connectors.status_not_connected": "Not connected",
  "settings.connectors.accounts_count": "{count, plural, one {# account} other {# accounts}}",
  "settings.connectors.add_account": "Add account",
  "settings.connectors.categories": "Categories",
  "settings.connectors.category_all": "All",
  "settings.connectors.status_filter": "Connection status",
  "settings.connectors.status_filter_all": "All statuses",
  "settings.connectors.status_filter_connected": "Connected",
  "settings.connectors.status_filter_not_connected": "Not connected",
  "settings.connectors.no_match": "No connectors match these filters.",
  "settings.connectors.description_generic": "Let agents read your {title} data.",
  "settings.connectors.access_more":
    "{count, plural, one {Mais # não exibido} other {Mais # não exibidos}}",
  "settings.connectors.only_you": "Only you can see this",
  "settings.connectors.grants_label": "Allowed",
  "settings.connectors.grant_place_own": "your own conversations",
  "settings.connectors.grant_place_group": "group {group}",
  "settings.connectors.grant_place_agent": "with {agent}",
  "settings.connectors.grant_tool": "{tool} without asking · {where}",
  "settings.connectors.grant_revoke": "Take back",
  "settings.connectors.grant_revoked": "Taken back",
  "settings.connectors.errors.service_unavailable":
    "The connector service is unavailable. Try again later.",
  "settings.connectors.errors.connection_revoked": "This account was disconnected.",
  "settings.connectors.errors.connector_not_found": "This platform is not available.",
  "settings.connectors.errors.connector_not_configured": "This platform is not available yet.",
  "settings.connectors.errors.session_unavailable": "The authorization link expired. Start again.",
  "settings.connectors.errors.no_access_step": "This account has no access to grant.",
  "settings.connectors.errors.already_done": "This was already completed.",
  "settings.connectors.errors.invalid_request":
    "Something was wrong with the request. Reload and try again.",
  "settings.connectors.errors.invalid_server_url": "Enter the full https:// URL of the MCP server.",
  "settings.connectors.errors.server_not_public": "That address is not on the public internet.",
  "settings.connectors.errors.server_unreachable":
    "The server did not respond. Check the URL and try again.",
  "settings.connectors.errors.not_mcp_server": "That URL is not an MCP server endpoint.",
  "settings.connectors.errors.server_auth_unsupported":
    "This server's sign-in is not supported yet (it needs OAuth).",
  "settings.connectors.errors.server_registration_unsupported":
    "This server does not let apps register themselves yet.",
  "settings.connectors.errors.server_registration_failed":
    "The server refused the registration. Try again later.",
  "settings.connectors.errors.custom_connector_limit":
    "You have added the maximum number of MCP servers. Remove one first.",
  "settings.connectors.errors.custom_servers_unavailable":
    "Adding MCP servers is not available yet.",
  "settings.connectors.errors.default": "Something went wrong. Try again.",
  "settings.connectors.approval.approve": "Allow",
  "settings.connectors.approval.group_title": "Use your {title} account in {group}?",
  "settings.connectors.approval.allow_always": "Always allow in this group",
  "settings.connectors.approval.group_hint":
    "Note: “Always allow in this group” lets everyone in this group (including members who join later) have agents read this account; changes still need your approval, and you can undo this in Settings → Connectors.",
  "settings.connectors.approval.agent_title": "Use your {title} account with {agent}?",
  "settings.connectors.approval.allow_always_agent": "Always allow with this agent",
  "settings.connectors.approval.agent_hint":
    "{creator} created {agent}, so what it reads may be seen by {creator} and other users of this agent; changes still need your approval, and you can undo this in Settings → Connectors.",
  "settings.connectors.approval.agent_hint_unknown":
    "Another member created {agent}, so what it reads may be seen by its creator and other users of this agent; changes still need your approval, and you can undo this in Settings → Connectors.",
  "settings.connectors.approval.allow_tool": "Always allow",
  "settings.connectors.approval.tool_allowed":
    "Always allowed. You can undo this in Settings → Connectors.",
  "settings.connectors.approval.tool_allowed_group":
    "Always allowed. Anyone in this group can ask for it and it will run. You can undo this in Settings → Connectors.",
  "settings.connectors.approval.expand": "Show all",
  "settings.connectors.approval.collapse": "Show less",
  "settings.connectors.approval.title_action": "{action} in {title}?",
  "settings.connectors.approval.fields.cc": "Cc",
  "settings.connectors.approval.fields.bcc": "Bcc",
  "settings.connectors.approval.fields.body": "body",
  "settings.connectors.approval.preview_attachment": "Preview",
  "settings.connectors.approval.attachment_expired": "Preview expired",
  "settings.connectors.approval.attachment_from_host": "from {host}",
  "settings.connectors.approval.body_links_title": "Body links and remote resources ({count})",
  "settings.connectors.approval.body_links_more": "Show {count} more",
  "settings.connectors.approval.body_links_less": "Show less",
  "settings.connectors.approval.fields.from": "anchor",
  "settings.connectors.card.button_connect": "Connect",
  "settings.connectors.card.button_reconnect": "Reconnect",
  "settings.connectors.card.button_access": "Grant access",
  "settings.connectors.card.button_retry": "Try again",
  "settings.connectors.card.add_server_title": "Connect external service “{title}”?",
  "settings.connectors.card.add_server_hint":
    "Once connected, the agent can use {host}, and still asks before making changes. Only connect websites you trust.",
  "settings.connectors.card.button_add_server": "Authorize",
  "settings.connectors.card.add_server_cancelled":
    "You declined. The external service was removed.",
  "settings.connectors.card.waiting": "Finish in the tab that opened…",
  "settings.connectors.card.open_again": "Open again",
  "settings.connectors.card.finished": "I've finished",
  "settings.connectors.card.cancelled_by_you":
    "You cancelled this. The agent will continue without it.",
  "settings.connectors.card.granted": "Access granted. The agent will continue.",
  "settings.connectors.card.not_yet":
    "Nothing is shared yet. Finish on the platform, then try again.",
  "settings.connectors.card.connect_hint_group":
    "The agent needs your {title} account to continue. Connecting it here also allows it in {group}: everyone in this group can have agents read it. You can change that in Settings → Connectors.",
  "settings.connectors.card.connect_hint_agent":
    "{agent} needs your {title} account to continue. Another member set {agent} up; connecting the account here also allows it with {agent}. You can change that in Settings → Connectors.",
  "settings.connectors.card.add_server_host": "Service website: {host}",
};
