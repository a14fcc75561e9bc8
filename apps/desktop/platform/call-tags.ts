// What JSON has no word for, on the roads between pages and the shell. No record of
// ours has a key with a NUL in it.

export const BYTES_TAG = "\0bytes";
export const ABSENT_TAG = "\0absent";
/** The place of a file object among those sent beside the text. */
export const FILE_TAG = "\0file";
/** The place of a long text among those sent before the record. */
export const TEXT_TAG = "\0text";
