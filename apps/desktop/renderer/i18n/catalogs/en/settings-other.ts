/*
 * Holds English texts for settings, nearly all of them for the list of scheduled jobs: their
 * states, their runs, starting one by hand and deleting. Keys with orphaned_ form a second set,
 * for tasks whose owner has left the space and which no longer run. That set has its own delete
 * dialog, because what is lost differs: a member's own job takes its run history along, while an
 * orphaned task takes a definition that nobody is there to describe again.
 */
import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

/**
 * The annotation gives the export the plain MessageCatalog type, not one made of these literal
 * texts. runs_left needs no plural branches, since "1 left" and "5 left" both read well; a
 * translation may need them. orphaned_owner takes a name, as in "was Kim's", and
 * orphaned_owner_unknown is the wording for when there is none. A pause by an admin has a text of
 * its own, so that the reader can tell it from an ordinary pause.
 */
export const settingsOther: MessageCatalog = {
  "settings.nav.agents": "A, B",
  "settings.overview.metric_threads_14d": "_",
  "settings.api_keys.title": "Agent API",
  "settings.scheduled.title": "Your scheduled jobs",
  "settings.scheduled.description":
    "The jobs you set up for agents in this space, grouped by agent. To add one, tell the agent in a conversation.",
  "settings.scheduled.empty":
    "You have no scheduled jobs yet. To add one, tell an agent in a conversation.",
  "settings.scheduled.view_profile": "View profile",
  "settings.scheduled.load_failed": "Couldn't load jobs",
  "settings.scheduled.status_ok": "ok",
  "settings.scheduled.status_error": "failed",
  "settings.scheduled.status_silent": "silent",
  "settings.scheduled.paused": "paused",
  "settings.scheduled.paused_by_admin": "paused by an admin",
  "settings.scheduled.next_run": "Next run: {when}",
  "settings.scheduled.runs_left": "{count} left",
  "settings.scheduled.run_now": "Run now",
  "settings.scheduled.run_queued": "Run started",
  "settings.scheduled.run_failed": "Couldn't trigger the run",
  "settings.scheduled.delete": "Delete",
  "settings.scheduled.row_menu": "More",
  "settings.scheduled.deleted": "Job deleted",
  "settings.scheduled.delete_failed": "Couldn't delete the job",
  "settings.scheduled.delete_title": "Delete this job?",
  "settings.scheduled.delete_body":
    "This removes the job and all its run history. This can't be undone.",
  "settings.scheduled.cancel": "Cancel",
  "settings.scheduled.runs_show_all": "Show all {count}",
  "settings.scheduled.runs_show_less": "Show less",
  "settings.scheduled.runs_loading": "Loading runs…",
  "settings.scheduled.runs_empty": "No runs yet.",
  "settings.scheduled.run_silent": "No message sent",
  "settings.scheduled.orphaned_title": "Tasks left by former members",
  "settings.scheduled.orphaned_hint":
    "Their owner left the space, so these no longer run. To continue one, copy its prompt and ask the agent to schedule it again, or delete it.",
  "settings.scheduled.orphaned_owner": "was {name}'s",
  "settings.scheduled.orphaned_owner_unknown": "a deleted account",
  "settings.scheduled.orphaned_delete": "Delete",
  "settings.scheduled.orphaned_delete_failed": "Couldn't delete the task",
  "settings.scheduled.orphaned_delete_title": "Delete this task?",
  "settings.scheduled.orphaned_delete_body":
    "Its definition goes with it, and its author is no longer here to describe it again. Copy the prompt first if you want to recreate the job as your own.",
  "settings.scheduled.orphaned_delete_cancel": "Cancel",
};
