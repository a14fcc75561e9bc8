import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

export const settingsComputers: MessageCatalog = {
  "settings.computers.add_agents.submit":
    "{count, plural, =0 {Adicionar agentes} one {Adicionar # agente} other {Adicionar # agentes}}",
  "settings.computers.title": "Space computers",
  "settings.computers.connect": "Connect computer",
  "settings.computers.agents_summary":
    "{count, plural, one {# agente local detectado} other {# agentes locales detectados}}",
  "settings.computers.ready_short": "{count} detected",
  "settings.computers.unnamed": "Unnamed computer",
  "settings.computers.unknown_system": "System details unavailable",
  "settings.computers.retired_runtime_hint":
    "This computer still uses the previous connection program, which is no longer supported, so it will not come back online by itself. Reconnect it once to switch to the new one.",
  "settings.computers.retired_runtime_step_hint":
    "Generate one-use reconnect details, then copy the prompt or command and run it on this computer. It installs the new connection program; the computer record and its assigned agents are kept.",
  "settings.computers.back": "Back to space computers",
  "settings.computers.connection_recovery_hint":
    "Use when this computer is offline or stuck. Ask a local AI assistant to restart it, or run the command yourself to restore the existing connection.",
  "settings.computers.host_update_started":
    "Actualizando Orvane Host a {version}. El equipo se volverá a conectar en un minuto aproximadamente.",
  "settings.computers.reconnect_step_hint":
    "If restarting does not bring it online, generate one-use reconnect details, then copy the prompt or command. This keeps the computer record and its assigned agents, and switches the saved connection to this Orvane.",
  "settings.computers.computer_logo": "Logo",
  "settings.computers.agents_refreshed": "Local agents refreshed",
  "settings.computers.refresh_agents_failed": "Couldn't refresh local agents",
  "settings.computers.models_count":
    "{count, plural, one {# modelo disponible} other {# modelos disponibles}}",
  "settings.computers.chip_apple_silicon": "Apple silicon",
  "settings.computers.chip_intel": "Intel",
  "settings.computers.agents_refreshed_with_warnings":
    "Refreshed, but {count} local agent(s) had detection issues",
  "settings.computers.browsers.description":
    "Install the Orvane extension in your browser and sign in, and agents can work with the accounts you are already signed in to: answer email, post to social media, handle your company's admin pages. With the Orvane side panel open, they can also pick up the page you are looking at.",
  "settings.computers.browsers.description_safety": "They work only in the ",
  "settings.computers.browsers.sites_title": "Always allowed",
  "settings.computers.browsers.sites_empty": "None yet. Choose ",
  "settings.computers.browsers.site_remove": "Stop always allowing {site}",
  "settings.computers.browsers.nav": "Local browsers",
  "settings.computers.browsers.empty_title": "No local browser yet",
  "settings.computers.browsers.empty_hint":
    "Install the Orvane extension in your browser and sign in with this account. The browser then shows up here.",
  "settings.computers.browsers.cloud_title": "Every cloud agent already has its own cloud browser.",
  "settings.computers.browsers.cloud_body":
    "It can open websites, look things up and get things done without connecting yours. Connect here when you need a cloud agent to control your local browser.",
  "settings.computers.approval.title_save_file": "Save a file on {computer}?",
  "settings.computers.approval.overwrite_warning":
    "A file with this name already exists here and will be overwritten.",
  "settings.computers.approval.title_exec": "Run a command on {computer}?",
  "settings.computers.approval.title_app": "Let the agent use {app} on {computer}?",
  "settings.computers.approval.app_hint":
    "“Only this app” limits this conversation to this window; “Allow this computer” also covers other apps, file edits, and commands in this conversation (Terminal, password managers, and System Settings remain protected).",
  "settings.computers.approval.app_allow": "Only this app",
  "settings.computers.approval.app_allow_computer": "Allow this computer for this conversation",
  "settings.computers.approval.title_site": "Let the agent use {site} in {browser}?",
  "settings.computers.approval.site_allow": "Allow for this conversation",
  "settings.computers.approval.site_allow_always": "Always allow this site",
  "settings.computers.approval.site_hint":
    "Operates only in the Orvane tab group of {browser} on {site}, and asks before irreversible actions.",
  "settings.computers.approval.cwd": "in {cwd}",
  "settings.computers.approval.stdin": "Input",
  "settings.computers.approval.show_command": "View command details",
  "settings.computers.approval.hide_command": "Hide command details",
  "settings.computers.approval.old_text": "Replace",
  "settings.computers.approval.new_text": "With",
  "settings.computers.approval.allow_conversation": "Allow for this conversation",
  "settings.computers.approval.hint_exec_summary":
    "“Allow for this conversation” lets the agent run commands, edit files, and use apps on {computer} without asking again in this conversation.",
  "settings.computers.approval.error": "Couldn't send your decision. Try again.",
  "settings.computers.approval.save_to_dir": "Save to: {dir}",
  "settings.computers.approval.stat_removed":
    "{count, plural, one {# línea eliminada} other {# líneas eliminadas}}",
  "settings.computers.approval.stat_added":
    "{count, plural, one {# linha adicionada} other {# linhas adicionadas}}",
  "settings.computers.approval.stat_lines_total": "{count, plural, one {# línea} other {# líneas}}",
  "settings.computers.approval.stat_whitespace": "Whitespace & indentation only",
  "settings.computers.approval.diff_omitted_lines":
    "{count, plural, one {# línea sin cambios omitida} other {# líneas sin cambios omitidas}}",
  "settings.computers.approval.write_more_lines":
    "… ({count, plural, one {mais # linha} other {mais # linhas}})",
  "settings.computers.approval.full_path": "Full path: {path}",
  "settings.computers.approval.show_full_diff": "Show full context & path",
  "settings.computers.approval.hide_full_diff": "Hide full context & path",
  "settings.computers.approval.show_changes": "View changes",
  "settings.computers.approval.hide_changes": "Hide changes",
  "settings.computers.approval.exec_risk_warning":
    "Includes file deletion or elevated privileges — expand to review",
  "settings.computers.approval.save_source_file": "Source: {name}",
  "settings.computers.approval.overwrite_warning_named": "A file named ",
  "settings.computers.approval.diff_more_lines":
    "{count, plural, one {# línea más — despliega para ver todo} other {# líneas más — despliega para ver todo}}",
  "settings.computers.approval.title_list_dir": "List a folder on {computer}?",
  "settings.computers.approval.title_read": "Read a file on {computer}?",
  "settings.computers.approval.title_search_files": "List a folder on {computer}?",
  "settings.computers.setup.title_browser": "Connect your browser",
  "settings.computers.setup.title_computer": "Connect your computer",
  "settings.computers.setup.hint_browser":
    "This needs your own browser and your sign-ins. Install the Orvane extension and sign in with this account.",
  "settings.computers.setup.offline_browser":
    "Your browser is not connected right now. Open it and make sure the Orvane extension is signed in.",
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
  "settings.computers.my_computer.description":
    "Once signed in to Orvane Desktop, cloud agents can access your computer across every workspace.",
  "settings.computers.my_computer.error": "Could not save. Try again.",
  "settings.computers.my_computer.nav": "My computer",
  "settings.computers.my_computer.online": "Online",
  "settings.computers.my_computer.remove_title": "Remove {name}?",
};
