/*
 * Holds wording shared across pages, such as sign-in, legal titles, image upload and app
 * downloads. en.ts spreads it first into englishCatalog, so an equal key in any later catalog
 * would replace the one here; the common prefix guards against that.
 */
import type { MessageCatalog } from "../../../../shared/i18n/messages.ts";

/**
 * image_not_image and image_too_large begin with a space because they read as the end of a
 * sentence, after a file's name for example; trimming them would glue the words together. In
 * image_limit the one branch leaves out the number: 1 gives "Only the first image will be added",
 * 4 gives "Only the first 4 images will be added".
 */
export const common: MessageCatalog = {
  "common.metadata.title": "Orvane — Personas y agentes, un solo espacio",
  "common.legal.title": "Policies",
  "common.legal.terms": "Terms of Service",
  "common.legal.privacy": "Privacy Policy",
  "common.legal.refunds": "Refund & Cancellation Policy",
  "common.sign.entry_title": "Welcome to {name}",
  "common.sign.entry_description": "Sign in to continue.",
  "common.sign.sign_out_title": "Sign Out",
  "common.sign.email_signup_hint":
    "¿Es tu primera vez aquí? Crearemos tu cuenta después de verificar tu correo. No necesitas contraseña.",
  "common.sign.invite_toggle": "Enter an invite code (optional)",
  "common.sign.invite_placeholder": "Enter an invite code",
  "common.sign.invite_valid": "This invite code is valid",
  "common.sign.invite_invalid": "This invite code isn't valid.",
  "common.search.placeholder": "Search...",
  "common.nav.settings": "Settings",
  "common.error_pages.error_retry": "Try again",
  "common.components.close": "Close",
  "common.components.image_drop": "Drop to upload",
  "common.components.image_max_size": "Max {mb}MB",
  "common.components.image_upload_failed": "Could not upload the image. Try again.",
  "common.components.image_only": "Only image files are supported",
  "common.components.image_not_image": " is not an image",
  "common.components.image_too_large": " exceeds the {mb}MB limit",
  "common.components.image_limit":
    "Only the first {count, plural, one {image} other {# images}} will be added",
  "common.mobile_app.entry": "Download app",
  "common.mobile_app.ios": "iOS",
  "common.mobile_app.android": "Android",
  "common.mobile_app.mac": "Mac",
};
