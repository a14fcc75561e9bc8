// Each connector spells its tools in its own way: gmail.gmail_send_message,
// GOOGLECALENDAR_CREATE_EVENT, notion.createPage. Here they become words, and a small
// vocabulary of actions that has names in every language.

import { connectorPrefix, humanizeToolName, snakeKey } from "@orvane/protocol/tool-words";

/**
 * Compared with a prefix that went through snakeKey, so a new entry must be written in that form,
 * as "zoho_mail" is.
 */
export const EMAIL_CONNECTORS = ["gmail", "outlook", "zoho_mail"];

/**
 * These are actions, not tool names: "patch_event" counts as a calendar tool because toolActions
 * turns it into "update_event".
 */
const calendarActions = [
  "create_event",
  "update_event",
  "delete_event",
  "list_events",
  "check_availability",
];

/**
 * Turns the tables around, from an action with its tools to a tool with its action: "create_event
 * insert_event quick_add" becomes three entries that all give "create_event". Names must be parted
 * by exactly one space. If a tool stands under two actions of one table, the later one wins
 * without notice.
 */
function byTool(actions: Readonly<Record<string, string>>): ReadonlyMap<string, string> {
  return new Map(
    Object.entries(actions).flatMap(([action, tools]) =>
      tools.split(" ").map((tool) => [tool, action] as const),
    ),
  );
}

/** What a message is to a mail connector, and only there. */
const emailToolActions = byTool({
  send_email: "send_message",
  create_draft: "create_draft",
  reply_email: "reply_to_thread",
  forward_email: "forward_message",
  label_email: "modify_thread_labels modify_labels batch_modify_messages",
  delete_email: "delete_message delete_email",
  delete_thread: "delete_thread",
  batch_delete_emails: "batch_delete_messages batch_delete_emails",
  trash_email: "move_to_trash move_thread_to_trash trash_message trash_thread trash_email",
  search_emails:
    "search_messages list_messages find_messages query_messages search_threads list_threads",
  read_email: "get_message read_message fetch_message get_thread read_thread fetch_thread",
  update_draft: "update_draft",
  send_draft: "send_draft",
  delete_draft: "delete_draft",
  untrash_email: "untrash_message untrash_thread",
});

/**
 * Serves every connector, and mail connectors too for keys their own table lacks. The same key can
 * differ between the two: "list_messages" is "search_emails" for mail but "read_messages" here.
 */
const toolActions = byTool({
  send_email: "send_email",
  create_draft: "create_email_draft",
  reply_email: "reply_to_email reply_email",
  forward_email: "forward_email",
  label_email: "add_label_to_email",
  create_label: "create_label",
  delete_email: "delete_email",
  delete_thread: "delete_thread delete_email_thread",
  batch_delete_emails: "batch_delete_emails batch_delete_messages",
  trash_email: "trash_email",
  search_emails: "search_emails list_emails find_emails",
  read_email: "get_email read_email fetch_email",
  send_message: "send_message post_message",
  read_messages: "list_messages get_messages read_messages search_messages",
  create_event: "create_event insert_event quick_add",
  update_event: "update_event patch_event",
  delete_event: "delete_event remove_event",
  list_events: "list_events get_events find_events search_events get_event",
  check_availability: "find_free_slots get_free_busy freebusy_query check_availability",
  create_file: "create_file create_file_from_text",
  create_folder: "create_folder",
  upload_file: "upload_file upload_drive_file resumable_upload",
  update_file: "edit_file update_file update_file_put",
  move_file: "move_file",
  copy_file: "copy_file copy_file_advanced copy_document",
  trash_file: "trash_file move_file_to_trash",
  delete_file: "delete_file permanently_delete_file",
  share_file: "create_permission share_file",
  add_comment: "create_comment add_comment",
  search_files: "search_files list_files find_files",
  read_file: "get_file read_file download_file",
  create_document: "create_document create_document_markdown",
  update_document:
    "update_existing_document update_document update_document_markdown update_document_section_markdown insert_text_action replace_all_text",
  read_document: "get_document read_document",
  create_spreadsheet: "create_google_sheet1 create_spreadsheet",
  add_rows: "spreadsheets_values_append create_spreadsheet_row append_rows upsert_rows",
  update_cells: "values_update update_values_batch update_cells",
  clear_cells: "clear_values clear_cells",
  read_spreadsheet: "get_spreadsheet read_spreadsheet values_get batch_get_values",
  create_page: "create_page",
  update_page: "update_page patch_page append_block_children",
  read_page: "get_page read_page retrieve_page",
  search_content: "search search_pages search_content query_database",
  create_task: "create_task",
  update_task: "update_task complete_task",
  list_tasks: "list_tasks search_tasks",
  create_issue: "create_issue",
  update_issue: "update_issue",
  search_issues: "list_issues search_issues get_issue",
  create_pr: "create_pull_request",
  list_prs: "list_pull_requests search_pull_requests",
});

/**
 * The prefix is taken off before the lookup, so the tables hold bare names. With the key
 * "send_message", a mail connector gets "send_email" and others "send_message". The mail table
 * must be asked first, or the general meaning would hide its own. A key in neither table gives
 * undefined.
 */
export function canonicalToolAction(tool: string, connector = ""): string | undefined {
  const prefix = connectorPrefix(tool, connector);
  const key = snakeKey(humanizeToolName(tool, prefix));
  const isMail = EMAIL_CONNECTORS.includes(snakeKey(prefix));
  return (isMail ? emailToolActions.get(key) : undefined) ?? toolActions.get(key);
}

export function connectorToolLabel(
  tool: string,
  connector: string,
  labelOf: (action: string) => string | undefined,
): string {
  const action = canonicalToolAction(tool, connector);
  // An action without a label, or with an empty one, falls back to the tool's own name in words,
  // so an action can be added to the tables before it has a translation.
  return (action && labelOf(action)) || humanizeToolName(tool, connector);
}

/**
 * The connector's name decides first, and then every tool of it counts, whatever it does.
 * Otherwise the tool's action must be in calendarActions: a mail connector's "create_event" is
 * missing from the mail table, is found in the general one and counts. Without a tool only the
 * name is judged.
 */
export function isCalendarTool(connector: string, tool = ""): boolean {
  const name = connector.toLowerCase();
  if (name.includes("calendar") || name === "gcal") return true;
  const action = tool ? canonicalToolAction(tool, connector) : undefined;
  return action !== undefined && calendarActions.includes(action);
}
