// The addresses under which the shell serves its own content. Chromium opens no
// page on a scheme of ours, so each scheme has a secure stand-in host that the
// window host answers itself; nothing of it ever reaches a network.

export const APP_ORIGIN = "https://orvane.localhost";

/** Card pages get an origin of their own, so that they can't reach the workbench's. */
export const CARD_ORIGIN = "https://orvane-card.localhost";

/**
 * Each artifact view has a host of its own right under this name, and so is a site of
 * its own to the browser: no two share cookies or a process.
 */
export const ARTIFACT_SITE = "invalid";

/** Where the web interface has the files of a workspace. */
export const FILES_PATH = "/api/app/files/";
export const MEDIA_FILES_PREFIX = `${APP_ORIGIN}/_media/files/`;
