/*
 * Holds the English wording of the account settings: navigation labels, the profile form,
 * preferences, signed-in devices and account deletion. Longer tasks have a text for each state, so
 * a picture upload or a profile save has wording for progress and for failure. Deletion has two
 * branches: a confirmation that lists what goes with the account, and a blocked notice for owners
 * whose spaces are still used by other people. The texts hold no logic; limits and times reach
 * them through slots such as `{mb}` and `{time}`.
 */
import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

/**
 * The annotation gives this export the general catalog type, so unlike a `satisfies` check it does
 * not keep the literal keys and texts in the type. `{mb}` takes a bare number because the unit is
 * in the text: 5 gives "JPG, PNG or GIF, up to 5 MB." The upload limit appears in both the hint
 * and the error, so both need the same value. The 30-day deletion period is written out in the
 * delete hint and again in the confirmation body; change them together. The
 * `delete_confirm_workspaces` and `delete_blocked_body` texts end in a colon because a list of
 * spaces is meant to follow. "Sign out" has separate keys for a listed device and for the current
 * session.
 */
export const settingsAccount: MessageCatalog = {
  "settings.account.title": "Account settings",
  "settings.account.nav_profile": "Profile",
  "settings.account.nav_preferences": "Preferences",
  "settings.account.nav_connectors": "Connectors",
  "settings.account.nav_security": "Security",
  "settings.account.profile.title": "Profile",
  "settings.account.profile.description":
    "How other members see you in conversations and the roster.",
  "settings.account.profile.avatar_change": "Change picture",
  "settings.account.profile.avatar_remove": "Remove",
  "settings.account.profile.avatar_uploading": "Uploading…",
  "settings.account.profile.avatar_upload_failed": "Could not upload the picture",
  "settings.account.profile.avatar_too_large": "The image must be under {mb} MB",
  "settings.account.profile.avatar_hint": "JPG, PNG or GIF, up to {mb} MB.",
  "settings.account.profile.name": "Name",
  "settings.account.profile.name_placeholder": "Your name",
  "settings.account.profile.email": "Email",
  "settings.account.profile.email_verified": "Verified",
  "settings.account.profile.email_hint":
    "Your email is your sign-in identity and cannot be changed yet.",
  "settings.account.profile.save": "Save",
  "settings.account.profile.saving": "Saving…",
  "settings.account.profile.saved": "Saved",
  "settings.account.profile.save_failed": "Could not save",
  "settings.account.profile.discard": "Discard changes",
  "settings.account.preferences.title": "Preferences",
  "settings.account.preferences.description":
    "Changes apply immediately; there is nothing to save.",
  "settings.account.preferences.language": "Language",
  "settings.account.preferences.language_hint":
    "The interface language. A new device picks this up when you sign in.",
  "settings.account.preferences.theme": "Appearance",
  "settings.account.security.title": "Security",
  "settings.account.security.description": "Devices signed in to your Google account on Orvane.",
  "settings.account.security.devices": "Signed-in devices",
  "settings.account.security.devices_hint": "Sign out any device you do not recognise.",
  "settings.account.security.this_device": "This device",
  "settings.account.security.last_active": "Last active {time}",
  "settings.account.security.unknown_device": "Unknown device",
  "settings.account.security.revoke": "Sign out",
  "settings.account.security.revoke_others": "Sign out other devices",
  "settings.account.security.revoked_others": "Other devices were signed out",
  "settings.account.security.revoke_failed": "The request failed",
  "settings.account.security.sign_out": "Sign out",
  "settings.account.security.delete_account": "Delete account",
  "settings.account.security.delete_account_hint":
    "Close your Orvane account and sign out on every device. We delete its data within 30 days.",
  "settings.account.security.delete_confirm_title": "Delete your account?",
  "settings.account.security.delete_confirm_body":
    "You will be signed out on every device and can no longer sign in. We delete your account, your conversations with agents and your connected accounts within 30 days, and email you when it is done. Messages you sent in shared spaces stay there.",
  "settings.account.security.delete_confirm_workspaces": "These spaces will be deleted too:",
  "settings.account.security.delete_confirm_subscriptions":
    "Any subscription of these spaces stops at the end of its current period.",
  "settings.account.security.delete_confirm_action": "Delete account",
  "settings.account.security.delete_blocked_title": "Hand over your spaces first",
  "settings.account.security.delete_blocked_body":
    "You own these spaces and other people use them. Transfer ownership or delete each one, then delete your account:",
  "settings.account.security.delete_blocked_ok": "OK",
  "settings.account.security.delete_cancel": "Cancel",
  "settings.account.security.delete_failed": "Could not delete your account",
};
