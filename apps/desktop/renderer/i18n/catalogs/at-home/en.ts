// What pages say instead in a workspace that lives on this computer, where nothing is in
// the cloud. Each stands for the text whose key follows "at_home.", and is given the same.

export const englishAtHome = {
  "at_home.workspace.credit_limit_hint": "Enter 0 to pause this member's use of agents.",
  "at_home.agent-marketplace.approval.slots":
    "Adds {count, plural, one {# agent} other {# agents}}",
  "at_home.settings.account.preferences.language_hint": "Applies to this computer only.",
  "at_home.settings.agents.directory_cloud_agents": "AI teammates",
  "at_home.settings.agents.directory_new_agent_hint": "In Orvane, or another program",
  "at_home.settings.agents.profile_runtime_cloud": "AI teammate",
  "at_home.settings.agents.page_pill_cloud": "AI",
  "at_home.settings.agents.field_monthly_budget_hint": "Enter 0 to pause this agent.",
  "at_home.settings.agents.field_monthly_budget_blank_hint":
    "Enter a number of credits; saved blank, the limit stays off. 0 pauses this agent.",
  "at_home.settings.agents.create.runtime_cloud": "In Orvane itself",
  "at_home.settings.agents.create.runtime_cloud_hint": "There whenever Orvane is running",
  "at_home.settings.threads.member_limit_hint":
    "You can keep sending messages, but agents will not reply to you until your limit resets on {date} or a space admin raises it.",
  "at_home.settings.threads.member_paused_title": "Your use of agents is paused",
  "at_home.settings.threads.member_paused_hint":
    "A space admin set your monthly credit limit to 0. You can keep sending messages, but agents will not reply to you until an admin raises it.",
  "at_home.settings.threads.billing_notice.member_limit":
    "You have reached your monthly credit limit in this space, so agents are not replying to you. A space admin can raise the limit.",
  "at_home.settings.threads.credits_stop.member_paused":
    "Your use of agents is paused in this space.",
  "at_home.settings.computers.auto_allow_section": "AI teammates",
  "at_home.settings.computers.auto_allow_off_hint":
    "Agents ask you in the conversation before they write files, run commands or use an app on this computer.",
  "at_home.settings.computers.auto_allow_on_hint":
    "Agents write files, run commands and use apps on this computer without asking, in every conversation.",
  "at_home.settings.computers.auto_allow_confirm_title":
    "Let agents operate {name} without asking?",
  "at_home.settings.computers.my_computer.auto_allow_all_confirm_body":
    "Agents in all your 1:1 conversations will be able to read/write files and run commands without showing an approval card. You can turn this off anytime.",
  "at_home.settings.connectors.approval.title": "Use your {title} account?",
  "at_home.settings.connectors.approval.group_hint":
    "Note: “Always allow in this group” lets everyone in this group (including members who join later) have agents use this account; each use still needs your approval, and you can undo this in Settings → Connectors.",
  "at_home.settings.connectors.approval.agent_hint":
    "{creator} created {agent}, so what it reads may be seen by {creator} and other users of this agent; each use still needs your approval, and you can undo this in Settings → Connectors.",
  "at_home.settings.connectors.approval.agent_hint_unknown":
    "Another member created {agent}, so what it reads may be seen by its creator and other users of this agent; each use still needs your approval, and you can undo this in Settings → Connectors.",
  "at_home.settings.connectors.card.connect_hint_group":
    "The agent needs your {title} account to continue. Connecting it here also allows it in {group}: everyone in this group can have agents use it, and each use needs your approval. You can change that in Settings → Connectors.",
  "at_home.settings.billing.credits_history_description":
    "Review every credit grant, adjustment, and charge for agents in this space.",
  "at_home.desktop.my_computer.access_hint":
    "{name} · Turning this off blocks agents from accessing this computer.",
} as const;
