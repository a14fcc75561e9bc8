/*
 * Provides the English text for connecting computers and browsers to a space and for deciding what
 * agents may do on them. The groups follow a computer's life: adding its agents, showing its
 * state, updating, recovering or reconnecting it, and disconnecting it. The approval group words
 * the cards that ask before an action, from the question through the choices to the outcome, such
 * as running, declined or expired. Many texts describe real permission scopes, so a change in
 * wording changes what people believe they are agreeing to. Counts use ICU plural syntax, and
 * other variable parts are named slots in braces.
 */
import type { MessageCatalog } from "@orvane/protocol/i18n/messages";

/**
 * In the plural texts `#` prints the count, and an exact `=0` case wins over the word categories:
 * `add_agents.submit` gives "Add agents" for 0, "Add 1 agent" for 1 and "Add 3 agents" for 3.
 * Plurals without `=0` send 0 to `other`, as in "0 lines added"; keep `other`, which ICU requires.
 * Several hints quote a button by its label, for instance "Detect again", "Always allow this site"
 * and "Allow for this conversation", so rewording a label means editing those hints too. `{name}`
 * varies by message: a computer, a browser, a person or a file. The space inside `name_separator`
 * is part of its value.
 */
export const settingsComputers = {
  "settings.computers.add_agents.open": "Add from this computer",
  "settings.computers.add_agents.title": "Add agents from this computer",
  "settings.computers.add_agents.description":
    "Orvane found these agents on {computer}. Check the ones you want to talk to; each becomes an agent in your contacts that runs on this computer.",
  "settings.computers.add_agents.scanning": "Looking for agents on this computer…",
  "settings.computers.add_agents.none_found":
    "No agents found on this computer yet. Install Claude Code, Codex or another supported CLI, then scan again.",
  "settings.computers.add_agents.rescan": "Scan again",
  "settings.computers.add_agents.name_label": "Name for {agent}",
  "settings.computers.add_agents.already_added": "already added on this computer",
  "settings.computers.add_agents.added": "added",
  "settings.computers.add_agents.note":
    "They start on the agent's default model. You can change the name, model and profile on each agent's page later.",
  "settings.computers.add_agents.skip": "Skip",
  "settings.computers.add_agents.submit":
    "{count, plural, =0 {Add agents} one {Add # agent} other {Add # agents}}",
  "settings.computers.add_agents.name_required": "Enter a name.",
  "settings.computers.add_agents.name_taken":
    "Another agent already has this name. Pick another one.",
  "settings.computers.add_agents.limit_reached":
    "Your plan's agent limit is reached. Archive an agent or upgrade to add more.",
  "settings.computers.add_agents.computer_offline":
    "This computer went offline. Add these agents once it is back.",
  "settings.computers.add_agents.create_failed": "Could not add this agent. Try again.",
  "settings.computers.title": "Space computers",
  "settings.computers.description":
    "Connect the computers where your local agents work, and see what each one can run.",
  "settings.computers.connect": "Connect computer",
  "settings.computers.control_plane": "Connection service",
  "settings.computers.control_plane_hint":
    "Passes tasks to the computers and brings back the results.",
  "settings.computers.heartbeat": "Last sign of life",
  "settings.computers.online_summary": "{online} of {total} online",
  "settings.computers.agents_summary":
    "{count, plural, one {# local agent detected} other {# local agents detected}}",
  "settings.computers.load_failed": "Couldn't load connected computers.",
  "settings.computers.empty_title": "No computers connected",
  "settings.computers.empty_description": "Connect a computer to run agents on it.",
  "settings.computers.empty_short":
    "Connect a computer to run complete agent conversations locally.",
  "settings.computers.search_placeholder": "Search computers...",
  "settings.computers.no_results": "No computers match “{query}”.",
  "settings.computers.section_online": "Online",
  "settings.computers.section_offline": "Offline",
  "settings.computers.section_connecting": "Connecting",
  "settings.computers.ready_short": "{count} detected",
  "settings.computers.directory_footer":
    "Computers connect out to Orvane — no inbound port required.",
  "settings.computers.unnamed": "Unnamed computer",
  "settings.computers.unknown_system": "System details unavailable",
  "settings.computers.state_online": "Online",
  "settings.computers.state_offline": "Offline",
  "settings.computers.needs_reconnect": "Needs reconnecting",
  "settings.computers.retired_runtime_hint":
    "This computer still uses the previous connection program, which is no longer supported, so it will not come back online by itself. Reconnect it once to switch to the new one.",
  "settings.computers.retired_runtime_step_hint":
    "Generate one-use reconnect details, then copy the prompt or command and run it on this computer. It installs the new connection program; the computer record and its assigned agents are kept.",
  "settings.computers.retired_runtime_ask_owner":
    "This computer still uses the previous connection program, which is no longer supported. Ask its owner or a space admin to reconnect it.",
  "settings.computers.state_pending": "Connecting",
  "settings.computers.state_expired": "Expired",
  "settings.computers.actions": "Computer actions",
  "settings.computers.runtime_version": "Version",
  "settings.computers.last_seen": "Last seen",
  "settings.computers.just_now": "Just now",
  "settings.computers.detail_description":
    "Runs complete conversations through the local agents and credentials on this computer.",
  "settings.computers.back": "Back to space computers",
  "settings.computers.not_found": "Computer not found",
  "settings.computers.connection_title": "Connection",
  "settings.computers.tab_connection": "Connection",
  "settings.computers.tab_agents": "Agents",
  "settings.computers.tab_contacts": "Contacts",
  "settings.computers.connection_status": "Status",
  "settings.computers.connected_at": "Connected",
  "settings.computers.runtime_title": "Runtime",
  "settings.computers.hostname": "Hostname",
  "settings.computers.runtime_id": "Runtime ID",
  "settings.computers.outbound_note":
    "This computer initiates the encrypted connection to Orvane. Orvane does not open an inbound port on your network.",
  "settings.computers.auto_allow_section": "Cloud agents",
  "settings.computers.auto_allow_title": "Allow without asking",
  "settings.computers.auto_allow_off_hint":
    "Cloud agents ask you in the conversation before they write files, run commands or use an app on this computer.",
  "settings.computers.auto_allow_on_hint":
    "Cloud agents write files, run commands and use apps on this computer without asking, in every conversation.",
  "settings.computers.auto_allow_confirm_title": "Let cloud agents operate {name} without asking?",
  "settings.computers.auto_allow_confirm_body":
    "Your agents will write files, run commands and use apps on this computer with no approval card, in all your conversations. Content an agent reads — a web page, an email, a file — could try to steer it into doing something you did not ask for. You can switch this off at any time.",
  "settings.computers.auto_allow_confirm": "Allow without asking",
  "settings.computers.auto_allow_error": "Could not change this setting. Try again.",
  "settings.computers.upgrade_title": "Update the local program",
  "settings.computers.upgrade_hint": "A newer version is available for this computer.",
  "settings.computers.copy_upgrade": "Copy update command",
  "settings.computers.connection_recovery_title": "Restore computer connection",
  "settings.computers.connection_recovery_hint":
    "Use when this computer is offline or stuck. Ask a local AI assistant to restart it, or run the command yourself to restore the existing connection.",
  "settings.computers.reconnect_fallback": "Still disconnected after restarting?",
  "settings.computers.vyn_update_available": "Orvane Host {version} is available.",
  "settings.computers.vyn_update_now": "Update now",
  "settings.computers.vyn_updating": "Updating…",
  "settings.computers.vyn_updated":
    "Updated Orvane Host to {version}. The computer reconnects in a few seconds.",
  "settings.computers.host_update_started":
    "Updating Orvane Host to {version}. The computer reconnects in about a minute.",
  "settings.computers.vyn_up_to_date": "Orvane Host {version} is already the newest.",
  "settings.computers.vyn_update_failed": "Could not update Orvane Host",
  "settings.computers.vyn_update_busy":
    "Tasks are running on this computer. Updating restarts Orvane Host and stops them.",
  "settings.computers.vyn_update_busy_elsewhere":
    "Another app on this computer is running tasks. Orvane Host can update after they finish; try again later.",
  "settings.computers.vyn_update_later": "Later",
  "settings.computers.vyn_update_anyway": "Update anyway",
  "settings.computers.program_update_title": "Update local program",
  "settings.computers.program_update_hint":
    "Use to get new features or fixes. Download the connection program published by this site and restart it.",
  "settings.computers.program_version": "Current program version: {version}",
  "settings.computers.program_update_command": "Update and restart",
  "settings.computers.program_update_detail":
    "Keeps the computer pairing, credentials, and workspace. No need to pair again. After updating, scan for local agents again.",
  "settings.computers.actions_title": "Actions",
  "settings.computers.recovery_title": "Bring this computer back",
  "settings.computers.recovery_hint": "Try these steps in order.",
  "settings.computers.recovery_expand": "Show",
  "settings.computers.recovery_collapse": "Hide",
  "settings.computers.reconnect_hint":
    "Use this when restarting did not help. It pairs the computer again.",
  "settings.computers.restart_title": "Restart and reconnect",
  "settings.computers.restart_hint":
    "Restarts the installed program without updating its version or changing its saved Orvane address.",
  "settings.computers.copy_restart": "Copy restart command",
  "settings.computers.reconnect_title": "Reconnect to this Orvane",
  "settings.computers.reconnect_step_hint":
    "If restarting does not bring it online, generate one-use reconnect details, then copy the prompt or command. This keeps the computer record and its assigned agents, and switches the saved connection to this Orvane.",
  "settings.computers.reconnect_target":
    "Run it only on {computer}. On any other machine it stops without changing anything; connect that machine as a new computer instead.",
  "settings.computers.reconnect_command_pending": "Preparing the command…",
  "settings.computers.copy_reconnect": "Copy reconnect command",
  "settings.computers.reconnect_failed": "Couldn't start computer reconnection",
  "settings.computers.reinstall_title": "Install again",
  "settings.computers.reinstall_hint": "Replaces the program and keeps the computer's settings.",
  "settings.computers.copy_reinstall": "Copy install command",
  "settings.computers.command_loading": "Preparing the command…",
  "settings.computers.copied": "Command copied",
  "settings.computers.copy_failed": "Could not copy the command",
  "settings.computers.computer_name": "Computer name",
  "settings.computers.edit_profile": "Edit computer profile",
  "settings.computers.profile_title": "Edit computer profile",
  "settings.computers.profile_description":
    "Give this computer a recognizable name, description, and logo across Orvane.",
  "settings.computers.computer_logo": "Logo",
  "settings.computers.computer_logo_hint": "Upload a square image",
  "settings.computers.computer_logo_error": "Finish or retry the logo upload before saving.",
  "settings.computers.computer_description": "Description",
  "settings.computers.computer_description_placeholder":
    "What this computer is used for, where it lives, or who maintains it",
  "settings.computers.save_changes": "Save changes",
  "settings.computers.uploading_logo": "Uploading logo…",
  "settings.computers.profile_saved": "Computer profile saved",
  "settings.computers.profile_save_failed": "Couldn't save the computer profile",
  "settings.computers.local_agents": "Local agents",
  "settings.computers.auto_detect_hint":
    "Orvane Host detects supported CLIs each time it connects. After installing a new one, click Detect again.",
  "settings.computers.agent_detected": "Detected · execution checked during conversations",
  "settings.computers.default_model": "Use local default model",
  "settings.computers.refresh_agents": "Detect again",
  "settings.computers.verification_hint":
    "Detects installed agents and model information without sending test messages. Sign-in, permission, and quota issues are reported during conversations.",
  "settings.computers.agents_refreshed": "Local agents refreshed",
  "settings.computers.refresh_agents_failed": "Couldn't refresh local agents",
  "settings.computers.refresh_agents_offline": "Bring this computer online to detect local agents",
  "settings.computers.refresh_agents_upgrade": "Update the local program before detecting again",
  "settings.computers.detected_count": "{count} detected",
  "settings.computers.models_count":
    "{count, plural, one {# model available} other {# models available}}",
  "settings.computers.not_ready": "Not ready",
  "settings.computers.no_models": "No models were reported.",
  "settings.computers.no_local_agents":
    "No supported local agent was found. Install a supported CLI or register a custom adapter.",
  "settings.computers.add_custom": "Add custom",
  "settings.computers.custom_badge": "Custom",
  "settings.computers.custom_title": "Register a custom local agent",
  "settings.computers.custom_description":
    "Connect an agent adapter already installed on this computer. The adapter handles the complete conversation and tool loop.",
  "settings.computers.custom_path": "Executable path on this computer",
  "settings.computers.custom_path_hint":
    "Use an absolute path. The local program keeps it only as local computer configuration, then reads the agent name and models from the executable.",
  "settings.computers.custom_protocol":
    "Protocol: fleet-local-agent-v1 · describe via argv · run request via stdin JSON · response via stdout JSON",
  "settings.computers.register_custom": "Register agent",
  "settings.computers.custom_added": "Custom local agent registered",
  "settings.computers.custom_add_failed": "Couldn't register the custom local agent",
  "settings.computers.remove_custom": "Remove",
  "settings.computers.custom_removed": "Custom local agent removed",
  "settings.computers.custom_remove_failed": "Couldn't remove the custom local agent",
  "settings.computers.custom_in_use":
    "Reassign Orvane agents using this adapter before removing it.",
  "settings.computers.custom_local_only":
    "Its executable path and configuration remain on this computer only.",
  "settings.computers.custom_offline": "Bring this computer online to register a custom agent",
  "settings.computers.custom_upgrade": "Update the local program before registering a custom agent",
  "settings.computers.assigned_agents": "Orvane agents on this computer",
  "settings.computers.unassigned_hint": "No Orvane agent uses this computer yet.",
  "settings.computers.open_agents": "Create or assign one →",
  "settings.computers.disconnect": "Disconnect computer",
  "settings.computers.disconnect_in_use":
    "Reassign this computer's Orvane agents before disconnecting it",
  "settings.computers.disconnect_title": "Disconnect {name}?",
  "settings.computers.disconnect_body":
    "Orvane will forget this connection. If a local Orvane agent still uses this computer, reassign or delete that agent first.",
  "settings.computers.cancel": "Cancel",
  "settings.computers.disconnected": "Computer disconnected",
  "settings.computers.disconnect_failed": "Couldn't disconnect the computer",
  "settings.computers.restart_desktop_hint":
    "This computer connects through the Orvane desktop app. Open the app on it, signed in to this account, and it reconnects by itself.",
  "settings.computers.chip_apple_silicon": "Apple silicon",
  "settings.computers.chip_intel": "Intel",
  "settings.computers.name_separator": ", ",
  "settings.computers.discovered": "Found {names}",
  "settings.computers.discovered_many": "Found {names} and {count} local agents in all",
  "settings.computers.agent_probe_failed": "Detection failed · currently unavailable",
  "settings.computers.agent_probe_stale": "Using cached models · refresh warning",
  "settings.computers.agents_refreshed_with_warnings":
    "Refreshed, but {count} local agent(s) had detection issues",
  "settings.computers.assigned_agent_unavailable": "Unavailable · needs detection",
  "settings.computers.assigned_agent_model_unavailable": "Model unavailable",
  "settings.computers.browsers.title": "Browsers",
  "settings.computers.browsers.description":
    "Install the Orvane extension in your browser and sign in, and agents can work with the accounts you are already signed in to: answer email, post to social media, handle your company's admin pages. With the Orvane side panel open, they can also pick up the page you are looking at.",
  "settings.computers.browsers.description_safety":
    'They work only in the "Orvane" tab group. Any other new site asks you first, unless you allowed it always or turned off asking. Your browser is used only when you talk with your own agents; other members can\'t use it. To stop them, close the tab group.',
  "settings.computers.browsers.online": "Online",
  "settings.computers.browsers.offline": "Offline",
  "settings.computers.browsers.remove": "Remove",
  "settings.computers.browsers.remove_title": "Remove {name}?",
  "settings.computers.browsers.remove_body":
    "Its always-allowed sites are forgotten. If the extension is still signed in there, the browser comes back on its own, asking before every site again.",
  "settings.computers.browsers.auto_allow_title": "Use any website without asking",
  "settings.computers.browsers.auto_allow_on_hint":
    "On: agents use any website in this browser without a card. Browser pages and Orvane itself stay off limits.",
  "settings.computers.browsers.auto_allow_off_hint": "Off: agents ask before each new website.",
  "settings.computers.browsers.auto_allow_confirm_title": "Let agents use any website in {name}?",
  "settings.computers.browsers.auto_allow_confirm_body":
    "Agents will read and operate every website in this browser, signed in as you — mail, payments, admin pages — without asking. Text on a web page can try to mislead an agent. They still ask before anything that can't be undone.",
  "settings.computers.browsers.auto_allow_confirm": "Turn on",
  "settings.computers.browsers.cancel": "Cancel",
  "settings.computers.browsers.sites_title": "Always allowed",
  "settings.computers.browsers.sites_empty":
    'None yet. Choose "Always allow this site" on a site card.',
  "settings.computers.browsers.site_remove": "Stop always allowing {site}",
  "settings.computers.browsers.error": "Couldn't save. Try again.",
  "settings.computers.browsers.nav": "Local browsers",
  "settings.computers.browsers.empty_title": "No local browser yet",
  "settings.computers.browsers.empty_hint":
    "Install the Orvane extension in your browser and sign in with this account. The browser then shows up here.",
  "settings.computers.browsers.cloud_title": "Every cloud agent already has its own cloud browser.",
  "settings.computers.browsers.cloud_body":
    "It can open websites, look things up and get things done without connecting yours. Connect here when you need a cloud agent to control your local browser.",
  "settings.computers.approval.title_write": "Write a file on {computer}?",
  "settings.computers.approval.title_save_file": "Save a file on {computer}?",
  "settings.computers.approval.overwrite_warning":
    "A file with this name already exists here and will be overwritten.",
  "settings.computers.approval.title_edit": "Edit a file on {computer}?",
  "settings.computers.approval.title_exec": "Run a command on {computer}?",
  "settings.computers.approval.title_app": "Let the agent use {app} on {computer}?",
  "settings.computers.approval.app_hint":
    "“Only this app” limits this conversation to this window; “Allow this computer” also covers other apps, file edits, and commands in this conversation (Terminal, password managers, and System Settings remain protected).",
  "settings.computers.approval.app_done": "Allowed for this conversation. The agent will continue.",
  "settings.computers.approval.app_allow": "Only this app",
  "settings.computers.approval.app_allow_computer": "Allow this computer for this conversation",
  "settings.computers.approval.title_site": "Let the agent use {site} in {browser}?",
  "settings.computers.approval.site_allow": "Allow for this conversation",
  "settings.computers.approval.site_allow_always": "Always allow this site",
  "settings.computers.approval.site_hint":
    "Operates only in the Orvane tab group of {browser} on {site}, and asks before irreversible actions.",
  "settings.computers.approval.site_done":
    "Allowed for this conversation. The agent will continue.",
  "settings.computers.approval.cwd": "in {cwd}",
  "settings.computers.approval.stdin": "Input",
  "settings.computers.approval.show_command": "View command details",
  "settings.computers.approval.hide_command": "Hide command details",
  "settings.computers.approval.old_text": "Replace",
  "settings.computers.approval.new_text": "With",
  "settings.computers.approval.allow_once": "Allow once",
  "settings.computers.approval.allow_conversation": "Allow for this conversation",
  "settings.computers.approval.allow_same": "Always allow exactly this",
  "settings.computers.approval.hint_shared":
    "This agent asks you here each time. Only your answer on {computer} counts.",
  "settings.computers.approval.hint_same":
    "“Always allow exactly this” goes only for those who take part in this conversation. Only your answer on {computer} counts.",
  "settings.computers.approval.asked_by": "{name} asks in “{place}”.",
  "settings.computers.approval.asked_in": "Asked in “{place}”.",
  "settings.computers.approval.hint_protected":
    "The agent asks about this every time, whatever you have allowed: it reaches protected places or rights on {computer}.",
  "settings.computers.approval.waits_for": "Waiting for {name} to decide on {computer}.",
  "settings.computers.approval.reject": "Decline",
  "settings.computers.approval.hint":
    "“Allow for this conversation” lets the agent edit files, run commands, and use apps on {computer} without asking again in this conversation.",
  "settings.computers.approval.hint_exec_summary":
    "“Allow for this conversation” lets the agent run commands, edit files, and use apps on {computer} without asking again in this conversation.",
  "settings.computers.approval.running": "Running on your computer…",
  "settings.computers.approval.still_running": "Started, and still running",
  "settings.computers.approval.stop": "Stop",
  "settings.computers.approval.done": "Done. The agent will continue.",
  "settings.computers.approval.failed": "It didn't complete. The agent was told.",
  "settings.computers.approval.rejected": "Declined. Nothing ran.",
  "settings.computers.approval.expired": "Expired without a decision. Nothing ran.",
  "settings.computers.approval.stopped": "Stopped before it had finished.",
  "settings.computers.approval.title_use_files": "Use files in {folder} on {computer}?",
  "settings.computers.approval.title_settings": "Start {agent} with the settings in {folder}?",
  "settings.computers.approval.settings_allow": "Start",
  "settings.computers.approval.settings_hint":
    "The agent's program obeys these files without asking, and they can make it run commands. You are asked again when they change.",
  "settings.computers.approval.title_own_folder":
    "Let {agent} use the folder that you alone share with it?",
  "settings.computers.approval.own_folder_hint":
    "Somebody asks in your name, but not from {computer}. That may be you at another computer, or a scheduled job. If you decline, {agent} answers without these files.",
  "settings.computers.approval.title_own_words": "Tell {agent} this, too?",
  "settings.computers.approval.own_words_allow": "Pass it on",
  "settings.computers.approval.own_words_hint":
    "This is told to {agent} together with your question, but wasn't written on {computer}. It may be yours, from another computer or from before. {agent} can read the folder that you alone share with it. If you decline, it doesn't answer.",
  "settings.computers.approval.title_accounts": "Show {agent} which accounts you have connected?",
  "settings.computers.approval.accounts_allow": "Show them",
  "settings.computers.approval.accounts_hint":
    "This goes for all your agents in this space, when you talk with them alone. They ask before each use. What they say of your accounts reaches the space’s service.",
  "settings.computers.approval.title_other": "Allow {agent} to go on?",
  "settings.computers.approval.empty_lines":
    "{count, plural, one {# empty line} other {# empty lines}}",
  "settings.computers.approval.blanks": "{count, plural, one {# blank} other {# blanks}}",
  "settings.computers.approval.unavailable": "This request is no longer available.",
  "settings.computers.approval.error": "Couldn't send your decision. Try again.",
  "settings.computers.approval.title_edit_file": "Edit “{file}” on {computer}?",
  "settings.computers.approval.title_write_file": "Write “{file}” on {computer}?",
  "settings.computers.approval.save_to_dir": "Save to: {dir}",
  "settings.computers.approval.stat_removed":
    "{count, plural, one {# line removed} other {# lines removed}}",
  "settings.computers.approval.stat_added":
    "{count, plural, one {# line added} other {# lines added}}",
  "settings.computers.approval.stat_lines_total": "{count, plural, one {# line} other {# lines}}",
  "settings.computers.approval.stat_whitespace": "Whitespace & indentation only",
  "settings.computers.approval.diff_omitted_lines":
    "{count, plural, one {# unchanged line omitted} other {# unchanged lines omitted}}",
  "settings.computers.approval.write_more_lines":
    "… ({count, plural, one {# more line} other {# more lines}})",
  "settings.computers.approval.full_path": "Full path: {path}",
  "settings.computers.approval.show_full_diff": "Show full context & path",
  "settings.computers.approval.hide_full_diff": "Hide full context & path",
  "settings.computers.approval.show_changes": "View changes",
  "settings.computers.approval.hide_changes": "Hide changes",
  "settings.computers.approval.exec_risk_warning":
    "Includes file deletion or elevated privileges — expand to review",
  "settings.computers.approval.save_source_file": "Source: {name}",
  "settings.computers.approval.overwrite_warning_named":
    'A file named "{name}" already exists here and will be overwritten.',
  "settings.computers.approval.diff_more_lines":
    "{count, plural, one {# more line — expand to view all} other {# more lines — expand to view all}}",
  "settings.computers.approval.title_list_dir": "List a folder on {computer}?",
  "settings.computers.approval.title_read": "Read a file on {computer}?",
  "settings.computers.approval.title_search_files": "Search files on {computer}?",
  "settings.computers.setup.title_browser": "Connect your browser",
  "settings.computers.setup.title_computer": "Connect your computer",
  "settings.computers.setup.hint_browser":
    "This needs your own browser and your sign-ins. Install the Orvane extension and sign in with this account.",
  "settings.computers.setup.hint_computer":
    "This needs the apps and files on your Mac. Connect this Mac to this space; unapproved actions will ask for your confirmation first.",
  "settings.computers.setup.offline_browser":
    "Your browser is not connected right now. Open it and make sure the Orvane extension is signed in.",
  "settings.computers.setup.offline_computer":
    "Your computer is offline. Open Orvane on it to continue.",
  "settings.computers.setup.download_browser": "Add the browser extension",
  "settings.computers.setup.download_computer": "Download Orvane Desktop",
  "settings.computers.setup.after": "Once it is connected, the agent carries on by itself.",
  "settings.computers.setup.connected": "Connected: {name}",
  "settings.computers.setup.coming_soon_browser": "Extension coming soon",
  "settings.computers.my_computer.approval_all_hint":
    "Run file and command actions without asking (sensitive system paths stay protected).",
  "settings.computers.my_computer.approval_all_title": "Allow everything",
  "settings.computers.my_computer.approval_ask_hint":
    "Confirm before reading, editing files, or running commands.",
  "settings.computers.my_computer.approval_ask_title": "Ask every time",
  "settings.computers.my_computer.approval_read_hint":
    "Read files, list folders, and search without asking; writes and commands still ask.",
  "settings.computers.my_computer.approval_read_title": "Auto-allow reading",
  "settings.computers.my_computer.approval_title": "Approval",
  "settings.computers.my_computer.auto_allow_all_confirm": "Turn on",
  "settings.computers.my_computer.auto_allow_all_confirm_body":
    "Cloud agents in all your 1:1 conversations will be able to read/write files and run commands without showing an approval card. You can turn this off anytime.",
  "settings.computers.my_computer.auto_allow_all_confirm_title":
    "Allow all actions on {name} without asking?",
  "settings.computers.my_computer.cancel": "Cancel",
  "settings.computers.my_computer.description":
    "Once signed in to Orvane Desktop, cloud agents can access your computer across every workspace.",
  "settings.computers.my_computer.empty_hint":
    "Install the Orvane extension in your browser and sign in with this account.",
  "settings.computers.my_computer.empty_title": "No local browser yet",
  "settings.computers.my_computer.error": "Could not save. Try again.",
  "settings.computers.my_computer.nav": "My computer",
  "settings.computers.my_computer.offline": "Offline",
  "settings.computers.my_computer.online": "Online",
  "settings.computers.my_computer.remove": "Remove",
  "settings.computers.my_computer.remove_body":
    "Its always-allowed sites are forgotten. If the extension is still signed in there, the browser comes back on its own, asking before every site again.",
  "settings.computers.my_computer.remove_title": "Remove {name}?",
} as const satisfies MessageCatalog;
